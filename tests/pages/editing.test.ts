import { afterAll, beforeAll, expect, test } from 'vitest'
import { signIn } from '../support/signIn'
import { openWebSite, type WebSite } from './webPage'

let site: WebSite

beforeAll(async () => {
  site = await openWebSite()
})
afterAll(() => site.close())

const PATH = 'engineering/Launch/Launch plan.md'

function storedText(): string {
  const { knowledge, people } = site.deployment.data
  const [maria] = people
  if (!maria) throw new Error('Nobody works here.')
  return knowledge.open(PATH, maria).node.content
}

test('a document is edited from the keyboard, and only what was typed changes', async () => {
  const page = await site.visit()
  await signIn(page)
  await page.keyboard.press('Control+k')
  await page.keyboard.type('Launch plan')
  await page.getByText(PATH).first().click()
  const before = storedText()

  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await page.getByLabel('Markdown editor').waitFor()
  await page.keyboard.press('Enter')
  await page.keyboard.type('/head')
  await page.getByRole('listbox', { name: 'Block commands' }).waitFor()
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Enter')
  await page.keyboard.type('By keyboard')
  await page.getByText('Saved just now').waitFor()
  expect(storedText()).toBe(`${before.trimEnd()}\n\n### By keyboard\n`)
})
