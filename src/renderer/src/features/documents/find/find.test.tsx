/*
 * Checks the search at three levels: which places `collectMatches` finds in given HTML, how
 * `createFindInPage` keeps its position when the document changes, and how the rendered layer
 * answers to keys. The middle test drives the delay with a test clock, so no real time has to pass
 * for it.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { useRef } from 'react'
import { expect, it } from 'vitest'
import { createTestClock } from '@shared/testing/testClock'
import { collectMatches } from './collectMatches'
import { createFindInPage } from './createFindInPage'
import { DocumentFindLayer } from './DocumentFindLayer'

/**
 * The paragraph outside holds an "a" on purpose: a search that left `.message-content` would
 * return one match too many.
 */
function page(html: string) {
  const root = document.createElement('div')
  root.innerHTML = `<p>outside a</p><div class="message-content">${html}</div>`
  return root
}

// "aaaa" gives two matches, 0–2 and 2–4, because the search goes on at the end of the last one. "a
// bold" gives none, because a match lies within one text node. The "İİ" case checks that offsets
// still fit the original text after letters were simplified.
it.each([
  ['Banana', 'a', ['a', 'a', 'a']],
  ['aaaa', 'AA', ['aa', 'aa']],
  ['İİ Straße', 'straße', ['Straße']],
  ['a <b>bold</b> word', 'a bold', []],
  ['<svg><text>a</text></svg><div class="mermaid-diagram-shell">a</div><style>a</style>', 'a', []],
  ['<div contenteditable="true"><div class="message-content">z</div></div>', 'a', []],
  ['a', '', []],
])('finds in "%s" the text "%s"', (html, query, found) => {
  const matches = collectMatches(page(html), query)
  expect(matches.map(({ node, start, end }) => node.data.slice(start, end))).toEqual(found)
})

it('keeps its place when the document changes, as far as there is one', async () => {
  const clock = createTestClock()
  const root = page('<p>a</p><p>a</p><p>a</p>')
  const find = createFindInPage(clock)
  const end = find.search(root, 'a')
  // Steps back from the first match to the last: (0 - 1 + 3) % 3 = 2.
  find.previous()
  const place = () => [find.store.getState().activeIndex, find.store.getState().matches.length]
  expect(place()).toEqual([2, 3])
  root.querySelector('.message-content p')?.remove()
  // A MutationObserver reports asynchronously, so the wait of 120 ms is not pending right after
  // the removal.
  await expect.poll(clock.pending).toEqual([120])
  await clock.advance(120)
  // Two matches are left, so index 2 is cut to the last one, 1.
  expect(place()).toEqual([1, 2])
  end()
  expect(place()).toEqual([0, 0])
})

/**
 * The textarea and the dialog lie beside the content, so each meets a different guard of the
 * shortcut: writing elsewhere, and an open modal.
 */
function Host() {
  const content = useRef<HTMLDivElement>(null)
  return (
    <>
      <textarea aria-label="Message" />
      <section role="dialog" aria-modal="true" tabIndex={-1} />
      <div ref={content}>
        <DocumentFindLayer contentRef={content} revision="1" />
        <div className="message-content">Banana</div>
      </div>
    </>
  )
}

it('is opened, walked through and closed by the usual keys', () => {
  render(<Host />)
  // Fires at the focused element, so that a key passes the field first and bubbles to the window
  // as it would for a person.
  const press = (key: string, more = {}) =>
    fireEvent.keyDown(document.activeElement ?? document.body, {
      key,
      keyCode: key.toUpperCase().charCodeAt(0),
      ...more,
    })
  const field = () => screen.queryByRole<HTMLInputElement>('textbox', { name: 'Find in document' })

  for (const elsewhere of [screen.getByLabelText('Message'), screen.getByRole('dialog')]) {
    act(() => elsewhere.focus())
    press('f', { ctrlKey: true })
    expect(field()).toBeNull()
    act(() => elsewhere.blur())
  }
  press('f', { ctrlKey: true, shiftKey: true })
  expect(field()).toBeNull()
  press('F', { metaKey: true })
  expect(document.activeElement).toBe(field())

  fireEvent.change(document.activeElement ?? document.body, { target: { value: 'a' } })
  expect(screen.getByText('1/3')).toBeTruthy()
  press('Enter', { shiftKey: true })
  expect(screen.getByText('3/3')).toBeTruthy()
  // Firefox with a Russian keyboard alone.
  press('п', { ctrlKey: true, keyCode: 0, code: 'KeyG' })
  // Wraps from the last match to the first: (2 + 1 + 3) % 3 = 0, shown as 1.
  expect(screen.getByText('1/3')).toBeTruthy()
  press('Escape')
  expect(field()).toBeNull()
  press('f', { ctrlKey: true })
  expect(field()?.value).toBe('')
})
