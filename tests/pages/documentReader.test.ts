import type { Page } from 'playwright-core'
import { beforeEach, expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()
let page: Page
beforeEach(async () => {
  page = await site.enter()
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
const chat = () => page.getByRole('region', { name: /^Chat about/ })
const question = () => chat().getByRole('textbox')

async function open(name: string) {
  await page.keyboard.press('Control+k')
  await page.getByRole('combobox').fill(name)
  await page.getByRole('option', { name }).first().click()
  await page.getByRole('heading', { name: /^Source / }).waitFor()
}

it('talks about a document beside it, and keeps what was begun while it is out of sight', async () => {
  await open('Launch plan.md')
  expect(await button('Chat about this document').count()).toBe(0)
  await button('Fullscreen').click()
  await button('Chat about this document').click()
  await question().fill('A long guide')
  await button('Send message').click()
  await chat().getByText('Step 1').first().waitFor()
  await question().fill('And shorter')
  await button('Steer response').waitFor()
  const file = { name: 'Offer.pdf', mimeType: 'application/pdf', buffer: Buffer.from('abc') }
  await chat().locator('input[type=file]').setInputFiles([file])
  await button('Remove Offer.pdf').waitFor()

  await button('Exit fullscreen').click()
  expect(await chat().count()).toBe(0)
  await button('Fullscreen').click()
  await expect.poll(() => question().inputValue()).toBe('And shorter')
  await button('Remove Offer.pdf').click()
  await chat().getByText('Step 1').first().waitFor()
  await button('Stop response').click()
  await button('Send message').waitFor()
  await question().fill('')

  await button('More options').click()
  await button('History').click()
  await page.getByRole('heading', { name: 'Version history' }).waitFor()
  expect(await chat().count()).toBe(0)
  await button('Close version history').click()
  await button('Chat about this document').click()
  await chat().getByText('A long guide').waitFor()
  await button('Clear conversation').click()
  await expect.poll(() => chat().getByText('A long guide').count()).toBe(0)
})

it('shows a pinned application as its agent has changed it, and a link of the chat beside it', async () => {
  const path = 'company/Launch board.html'
  await button('Open Launch board').click()
  const board = page.frameLocator('.swapped-frame > iframe:last-child')
  await board.getByText('resellers to get a sample').waitFor()

  await button('Rename application').click()
  await page.keyboard.type('The board')
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'The board' }).waitFor()

  const { knowledge, people } = site.deployment.data
  const [, ines] = people
  if (!ines) throw new Error('Nobody is there.')
  const { node } = knowledge.open(path, ines)
  knowledge.commit(node, '<!doctype html><p>All done</p>', { id: ines.id, label: ines.email })
  await board.getByText('All done').waitFor()

  await button('Chat about this app').click()
  await question().fill('sources')
  await button('Send message').click()
  await chat()
    .getByText(/^Sources: /)
    .click()
  await chat().getByText('engineering/Lamp 2/Repair.md').click()
  await page.getByRole('complementary', { name: 'Document reader' }).waitFor()
  await board.getByText('All done').waitFor()
})

it('begins a table on the side where its language begins a line', async () => {
  const { knowledge, people } = site.deployment.data
  const [maria] = people
  if (!maria) throw new Error('Nobody is there.')
  const { node } = knowledge.open('engineering/Launch/Launch plan.md', maria)
  const row = '| חיפה | 1200 | Lamp 2 |'
  const table = `| עיר | כמות | מוצר |\n| - | -: | :-: |\n${row}`
  const text = `${table}\n\n| City | Count |\n| - | - |\n| Haifa | 1200 |`
  knowledge.commit(node, text, { id: maria.id, label: maria.email })
  await open('Launch plan.md')
  const leftOf = async (name: string) =>
    (await page.getByRole('columnheader', { name }).boundingBox())?.x ?? 0
  expect(await leftOf('עיר')).toBeGreaterThan(await leftOf('כמות'))
  expect(await leftOf('City')).toBeLessThan(await leftOf('Count'))
})
