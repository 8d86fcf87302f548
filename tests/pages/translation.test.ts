/*
 * Works through signing in, a chat and the editing of a file while a script in the page rewrites
 * its texts as a browser's translation does. Translated texts are recognised by the marks « and »
 * around them. The replaced nodes are ones that the program still believes to be its own, so an
 * update that relies on them could fail. At the end the stored file is compared, to see that the
 * translation stayed on the screen.
 */
import { expect, it } from 'vitest'
import { signIn } from '../support/signIn'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()

/** Does to the page what browsers do that translate it: a while later, elements take the place of each text. */
const TRANSLATOR = `{
  async function translate(text) {
    const { data } = text
    await new Promise((resolve) => setTimeout(resolve, 300))
    if (!text.parentElement || text.parentElement.closest('script, style, font, [translate=no]')) return
    const font = document.createElement('font')
    font.append(document.createElement('font'))
    font.firstChild.append('«' + data + '»')
    text.replaceWith(font)
  }
  function translateAll(node) {
    if (node.nodeType === Node.TEXT_NODE && /[a-z]/i.test(node.data)) void translate(node)
    else node.childNodes.forEach(translateAll)
  }
  translateAll(document.body)
  new MutationObserver((records) =>
    records.forEach(({ type, target, addedNodes }) =>
      type === 'characterData' ? translateAll(target) : addedNodes.forEach(translateAll)),
  ).observe(document.body, { childList: true, subtree: true, characterData: true })
}`

it('leads through a day while the browser translates the page', async () => {
  const page = await site.visit()
  // The script reads each text at once but replaces it 300 ms later, so the program can change or
  // remove it in between. Texts inside a `font` element are skipped, or the script would translate
  // its own output without end.
  await page.evaluate(TRANSLATOR)
  await page.getByText('«Welcome back»').waitFor()
  await page.getByLabel('Email').fill('maria@northlight.example')
  await page.getByLabel('Password').fill('Not this one')
  await page.keyboard.press('Enter')
  await page.getByText('«Invalid email or password.»').waitFor()
  await signIn(page)

  await page.keyboard.type('Show me the numbers')
  await page.keyboard.press('Enter')
  // The spaces are optional because a text node is wrapped as it is, including any space at its
  // edges.
  await page.getByText(/^« ?The rest is on its way\. ?»$/).waitFor()
  // An exact match without marks: these words must have been left untranslated.
  await page.getByText('sku,tier,price', { exact: true }).waitFor()

  await page.keyboard.press('Control+k')
  await page.keyboard.type('Open points')
  const path = 'engineering/Launch/Open points.md'
  await page.getByRole('option').filter({ hasText: path }).first().click()
  await page.getByText('«Open points»').first().waitFor()
  const { knowledge, people } = site.deployment.data
  const [maria] = people
  const stored = () => maria && knowledge.open(path, maria).node.content
  const before = stored()
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await page.getByLabel('Markdown editor').waitFor()
  await page.keyboard.type(' by hand')
  await page.getByText('Saved just now').waitFor()
  // The new words come before the final line break: 'Call them\n' becomes 'Call them by hand\n'.
  // Marks of the translator in the file would show here too.
  expect(stored()).toBe(`${before?.trimEnd()} by hand\n`)
})
