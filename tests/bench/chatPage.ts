import { SAMPLE_PASSWORD } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { openWebSite, type WebSite } from '../pages/webPage'
import { longConversation } from './chatModel'
import { median } from './median'

const TITLES = ['Long talk one', 'Long talk two', 'Long talk three']

/** Each in ms. */
export interface ChatPageFigures {
  /** From the click on a conversation of 1,000 messages until its end can be read. */
  opening: number
  /** The longest frame while somebody scrolls through all of it. */
  longestFrame: number
  /** What a key press costs while an answer arrives. */
  key: number
}

/** Holds a long conversation in the real page. */
export async function measureChatPage(): Promise<ChatPageFigures> {
  const site = await openWebSite()
  try {
    fillConversations(site)
    const page = await site.visit()
    page.setDefaultTimeout(60_000)
    await page.getByLabel('Email').fill('maria@northlight.example')
    await page.getByLabel('Password').fill(SAMPLE_PASSWORD)
    await page.keyboard.press('Enter')
    await page.getByRole('textbox', { name: 'Ask Loomwell' }).waitFor()
    const opening = await measureOpening(page)
    const longestFrame = await measureScrolling(page)
    return { opening, longestFrame, key: await measureTyping(page) }
  } finally {
    await site.close()
  }
}

function fillConversations({ deployment }: WebSite) {
  const { chats, people } = deployment.data
  const maria = people.find(({ email }) => email.startsWith('maria'))
  if (!maria) throw new Error('Maria has left.')
  const messages = longConversation().messages as Parameters<typeof chats.say>[1][]
  for (const title of TITLES) {
    const conversation = chats.start({ title }, maria)
    for (const { id: _, ...message } of messages) chats.say(conversation, message)
  }
}

/** Resolves when the last message of the transcript has been laid out. */
const OPEN = `async (title) => {
  const row = [...document.querySelectorAll('a, button')].find((each) => each.textContent.includes(title))
  const start = performance.now()
  row.click()
  for (;;) {
    await new Promise(requestAnimationFrame)
    const messages = document.querySelectorAll('.message')
    if (messages.item(messages.length - 1)?.textContent.includes('Step 499')) break
  }
  return performance.now() - start
}`

/** Each is opened for the first time. */
async function measureOpening(page: Page): Promise<number> {
  const times: number[] = []
  for (const title of TITLES) {
    times.push(await page.evaluate<number>(`(${OPEN})('${title}')`))
    await page.getByRole('button', { name: 'New chat in General' }).click()
  }
  return median(times)
}

/** Moves a screen a frame, from the end to the beginning, once everything is drawn. */
const SCROLL = `(async () => {
  const list = document.querySelector('.message-list')
  const frame = () => new Promise(requestAnimationFrame)
  while (document.querySelectorAll('.message').length < 1000) await frame()
  await new Promise((resolve) => setTimeout(resolve, 1000))
  let longest = 0
  let last = await frame()
  while (list.scrollTop > 0) {
    list.scrollTop -= 800
    const now = await frame()
    longest = Math.max(longest, now - last)
    last = now
  }
  return longest
})()`

async function measureScrolling(page: Page): Promise<number> {
  await page.evaluate(`(${OPEN})('${TITLES[0]}')`)
  return page.evaluate<number>(SCROLL)
}

const KEY_COSTS = `
  globalThis.keyCosts = []
  let start = 0
  addEventListener('keydown', () => { start = performance.now() }, true)
  addEventListener('input', () => {
    document.body.getBoundingClientRect()
    keyCosts.push(performance.now() - start)
  })
`

/** Writes the next question below all that, while the answer to the last one arrives. */
async function measureTyping(page: Page): Promise<number> {
  const field = page.getByRole('textbox', { name: 'Ask Loomwell' })
  await field.fill('A long guide')
  await page.keyboard.press('Enter')
  await page.getByText('Step 1', { exact: true }).waitFor()
  await page.evaluate(KEY_COSTS)
  await field.pressSequentially('And what if the plug fails again? '.repeat(3), { delay: 30 })
  const costs = await page.evaluate<number[]>('keyCosts')
  return costs.toSorted((one, other) => one - other)[Math.floor(costs.length * 0.95)] ?? NaN
}
