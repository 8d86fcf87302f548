import { expect, test } from 'vitest'
import { textOf } from '../bench/markdown/longText'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()

const PATH = 'engineering/Launch/Launch plan.md'

const OTHER = 'engineering/Launch/Open points.md'

function openNode(path: string) {
  const { knowledge, people } = site.deployment.data
  const [maria] = people
  if (!maria) throw new Error('Nobody works here.')
  return knowledge.open(path, maria).node
}
const storedText = (path = PATH) => openNode(path).content
const write = (path: string, content: string) =>
  site.deployment.data.knowledge.commit(openNode(path), content, { id: 'ines', label: 'Ines' })

test('a document is edited from the keyboard, and only what was typed changes', async () => {
  const page = await site.enter()
  await page.keyboard.press('Control+k')
  await page.keyboard.type('Launch plan')
  await page.getByText(PATH).first().click()
  const before = storedText()

  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await page.getByLabel('Markdown editor').waitFor()
  await page.keyboard.press('Enter')
  await page.keyboard.type('/head')
  const blocks = page.getByRole('listbox', { name: 'Block commands' })
  const offered = () => blocks.getByRole('option').count()
  await expect.poll(offered).toBe(3)
  const last = await blocks.getByRole('option', { name: 'Heading 3' }).getAttribute('id')
  await page.keyboard.press('ArrowUp')
  await expect.poll(() => page.locator(':focus').getAttribute('aria-activedescendant')).toBe(last)
  await page.keyboard.press('Enter')
  await page.keyboard.type('By keyboard')
  await page.getByText('Saved just now').waitFor()
  expect(storedText()).toBe(`${before.trimEnd()}\n\n### By keyboard\n`)

  await page.keyboard.press('Enter')
  await page.keyboard.type('/table')
  await expect.poll(offered).toBe(1)
  await page.keyboard.press('Enter')
  await page.keyboard.type('Who')
  // The grip of the table leaves room for it.
  await page.getByRole('button', { name: 'Row options' }).click()
  for (const key of ['Escape', 'Escape']) await page.keyboard.press(key)
  await page.keyboard.press('Control+/')
  await page.keyboard.press('Enter')
  await page.getByRole('menu').locator(':focus').waitFor()
  // A row or column that was only looked at keeps its words.
  for (const key of ['Escape', 'Escape']) await page.keyboard.press(key)
  await page.keyboard.type('ever')
  await expect.poll(() => storedText()).toContain('| Whoever |')
})

test('two people change the same words, and one of them settles it from the keyboard', async () => {
  const page = await site.enter()
  await page.keyboard.press('Control+k')
  await page.keyboard.type('Open points')
  await page.getByText(OTHER).first().click()
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await page.getByLabel('Markdown editor').waitFor()
  const before = storedText(OTHER)

  await page.keyboard.type(' Maria')
  write(OTHER, `${before.trimEnd()} Ines\n`)
  await page.getByRole('alert').getByText('This document changed elsewhere.').waitFor()
  await page.keyboard.type('nothing of this is lost or written')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Control+a')
  await page.keyboard.insertText(`${before.trimEnd()} Maria and Ines\n`)
  for (const key of ['Tab', 'Tab', 'Enter']) await page.keyboard.press(key)
  await page.getByRole('button', { name: 'Resolve' }).waitFor({ state: 'detached' })
  await page.keyboard.type('!')
  await page.getByText('Saved just now').waitFor()
  await expect.poll(() => storedText(OTHER)).toBe(`${before.trimEnd()} Maria and Ines!\n`)
})

test('in a long document, far blocks rest without moving it, and the caret leaps over none', async () => {
  const { knowledge, people } = site.deployment.data
  const [maria] = people
  if (!maria) throw new Error('Nobody works here.')
  const path = 'company/Long.md'
  const content = `# Long\n\nFirst.\n\n**Second** and third.\n\n${textOf(100)}`
  knowledge.create({ kind: 'document', path, content }, maria)
  const page = await site.enter()
  await page.keyboard.press('Control+k')
  await page.keyboard.type('Long.md')
  await page.getByText(path).first().click()
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await page.getByLabel('Markdown editor').waitFor()
  const ask = (question: string) =>
    page.evaluate(`((text) => ${question})(document.querySelector('.markdown-doc-editor-content'))`)
  const drawn = await ask('text.scrollHeight')
  const isDrawn = `text.querySelector('h2:nth-of-type(20)').nextSibling.firstElementChild
    .checkVisibility({ contentVisibilityAuto: true })`
  await expect.poll(() => ask(isDrawn)).toBe(false)
  expect(await ask('text.scrollHeight')).toBe(drawn)

  await page.keyboard.press('Control+Home')
  for (const key of ['ArrowDown', 'End']) await page.keyboard.press(key)
  const isNextDrawn = `(text.lastElementChild.scrollIntoView(),
    text.children[2].firstElementChild.checkVisibility({ contentVisibilityAuto: true }))`
  await expect.poll(() => ask(isNextDrawn)).toBe(false)
  for (const key of ['ArrowDown', 'Home']) await page.keyboard.press(key)
  await page.keyboard.type('The ')
  await page.getByText('Saved just now').waitFor()
  expect(storedText(path)).toBe(content.replace('Second', 'The Second'))
})
