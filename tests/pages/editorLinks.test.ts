import type { Editor } from '@tiptap/core'
import { randomFrom } from '@shared/testing/randomFrom'
import { expect, test } from 'vitest'
import { eventually } from '../support/eventually'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()

const PATH = 'engineering/Launch/Freight.md'

const LINES = [
  'Before them.',
  '[[engineering/Launch/Open points.md|Open points]] come first, and what a long line says about them goes on until the [[engineering/Launch/Safety test.md|Safety test]]',
  'Air costs six times as much [cite:airfreight], [cite:seafreight,pricelist1]. The ship takes fourteen days and is on time, say [[a/b.md|One]][[a/c.md|Two]]',
  'Nothing else.',
]

function node() {
  const { knowledge, people } = site.deployment.data
  const [maria] = people
  if (!maria) throw new Error('Nobody works here.')
  return knowledge.open(PATH, maria).node
}

/** Opens the document with these lines; what it cites stays. */
async function openLines(lines: readonly string[]) {
  const [, bundle = ''] = node().content.split(/(?=\n\n<!-- loomwell:references)/)
  const store = (text: readonly string[]) => `${text.join('\n\n')}${bundle}`
  site.deployment.data.knowledge.commit(node(), store(lines), { id: 'ines', label: 'Ines' })
  const page = await site.enter()
  await page.keyboard.press('Control+k')
  await page.keyboard.type('Freight')
  await page.getByText(PATH).first().click()
  await page
    .locator('.document-text')
    .getByText(lines.at(-1) ?? '')
    .waitFor()
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  const edit = async () => {
    await page.getByRole('button', { name: 'Edit', exact: true }).click()
    await page.getByLabel('Markdown editor').waitFor()
  }
  return { page, store, press, edit }
}

test('links look as in the reader while they are edited, and take every letter where it belongs', async () => {
  const { page, store, press, edit } = await openLines(LINES)
  const places = () =>
    page.locator('.document-text p').evaluateAll((lines) =>
      lines.map((line) => {
        const { top, height } = line.getBoundingClientRect()
        return [top, height]
      }),
    )
  const read = await places()
  await edit()
  expect(await places()).toEqual(read)
  expect(await page.getByLabel('Markdown editor').ariaSnapshot()).not.toContain('Safety test.md')

  await page.getByText('come first').click({ position: { x: 300, y: 8 } })
  await press('Home', 'a')
  await page.getByText('Nothing else.').click()
  await press('ArrowUp', 'End', 'b')
  await page.getByText('Safety test', { exact: true }).dblclick({ position: { x: 60, y: 8 } })
  await press('c')
  // The first click unfolds the link, and another text is under the pointer by the second one.
  await page.getByText('Open points', { exact: true }).click({ position: { x: 60, y: 8 } })
  const folded = page.locator('.markdown-doc-folded', { hasText: 'Open points.md' })
  await folded.waitFor({ state: 'detached' })
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  await press('d')
  const [before = '', first = '', second = '', last = ''] = LINES
  const replaced = first.replace('|Safety test', '|Safety c').replace('|Open points', '|Open d')
  const typed = [before, `a${replaced}`, `${second}b`, last]
  await expect.poll(() => node().content).toBe(store(typed))

  const length = async () => ((await page.getByLabel('Markdown editor').textContent()) ?? '').length
  const written = await length()
  // The browser may still be learning what is selected: then there is nothing to paste yet.
  await eventually(async () => {
    await page.getByText('Before them.').dblclick({ position: { x: 20, y: 8 } })
    await page.getByText('Nothing else.').click({ button: 'middle' })
    expect(await length()).toBe(written + 'Before'.length)
  })
  await page.getByText('Safety c', { exact: true }).click({ button: 'middle', clickCount: 2 })
  expect(await length()).toBe(written + 3 * 'Before'.length)
})

const MOVES =
  'ArrowLeft ArrowRight ArrowUp ArrowDown Home End Control+ArrowLeft Control+ArrowRight ' +
  'Shift+ArrowLeft Shift+ArrowRight Shift+Home Shift+End'

test('whatever keys come, the text is what a plain field would hold', async () => {
  const { page, press, edit } = await openLines(LINES)
  await edit()
  const field = await page.getByLabel('Markdown editor').elementHandle()
  /** The line with the caret: what stands before, in and behind the selection. */
  const line = async () => {
    const read = await field?.evaluate(async (element) => {
      const { defaultView } = element.ownerDocument
      await new Promise((done) => defaultView?.requestAnimationFrame(() => setTimeout(done)))
      if (!('editor' in element)) throw new Error('No editor')
      const { $from, $to } = (element.editor as Editor).state.selection
      const text = $from.parent.textContent
      const [from, to] = [$from.parentOffset, $to.parentOffset]
      return $from.sameParent($to)
        ? [text.slice(0, from), text.slice(from, to), text.slice(to)]
        : []
    })
    return read ?? []
  }
  const random = randomFrom(66)
  const pick = (keys: readonly string[]) => keys[Math.floor(random() * keys.length)] ?? ''
  for (let round = 0; round < 60; round += 1) {
    for (let moves = 0; moves < 3; moves += 1) {
      await press(pick(MOVES.split(' ')))
      await line()
    }
    const [before, selected, after] = await line()
    if (before === undefined || selected === undefined || after === undefined) continue
    const key = pick(['x', ']', 'Backspace', 'Delete'])
    const atEdge = !selected && (key === 'Backspace' ? !before : key === 'Delete' && !after)
    if (atEdge) continue
    await press(key)
    const expected = {
      Backspace: [selected ? before : before.slice(0, -1), after],
      Delete: [before, selected ? after : after.slice(1)],
    }[key] ?? [before + key, after]
    const [start, , end] = await line()
    expect([start, end]).toEqual(expected)
  }
})
