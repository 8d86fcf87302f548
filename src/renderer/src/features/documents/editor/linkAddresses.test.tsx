import { TextSelection } from '@tiptap/pm/state'
import { afterEach, describe, expect, it } from 'vitest'
import { createDocumentEditor, type DocumentEditor } from './createDocumentEditor'
import { randomNumbers } from './markdown/testing/randomEdits'

const opened: DocumentEditor[] = []
afterEach(() => opened.splice(0).forEach((each) => each.destroy()))

function open(text: string) {
  const document = createDocumentEditor({ text, onChange: () => {} })
  document.start()
  opened.push(document)
  return document
}

/** Letter by letter, as people do. */
function type({ editor }: DocumentEditor, letters: string) {
  for (const letter of letters) editor.view.dispatch(editor.state.tr.insertText(letter))
}

describe('an address', () => {
  it.each([
    [
      'is corrected',
      'see https://a.example/lm^ap now',
      'ammmm',
      'see https://a.example/lmammmmap now',
    ],
    ['goes on', 'see https://a.example/lamp^ now', 's', 'see https://a.example/lamps now'],
    [
      'ends a sentence',
      'see https://a.example/lamp^',
      '. Then',
      'see https://a.example/lamp. Then',
    ],
    ['is parted', 'see https://a.example/la^mp', ' ', 'see https://a.example/la mp'],
    [
      'keeps its signs',
      'see <https://a.example/lamp^> now',
      's',
      'see <https://a.example/lamps> now',
    ],
    ['of somebody', 'ask ines^@a.example now', 's', 'ask iness@a.example now'],
    [
      'is typed',
      'see^',
      ' https://a.example/b, a@b.example.',
      'see https://a.example/b, a@b.example.',
    ],
    ['is none', 'see^', ' README.md and Node.js now', 'see README.md and Node.js now'],
    [
      'of a name stays',
      'see [lamp^](https://a.example/l)',
      's',
      'see [lamps](https://a.example/l)',
    ],
  ])('that %s is stored as it stands there', (_, before, typed, after) => {
    const document = open(before.replace('^', ''))
    const { editor } = document
    const words = /(\w+)\^/.exec(before)?.[1] ?? ''
    const caret = 1 + editor.state.doc.textContent.indexOf(words) + words.length
    editor.commands.setTextSelection(caret)
    type(document, typed)
    expect(document.text()).toBe(after)
    while (editor.can().undo()) editor.commands.undo()
    expect(document.text()).toBe(before.replace('^', ''))
  })
})

const LINE =
  'At https://a.example/lamp, [[engineering/Launch/Open points.md|Open points]][[a/b.md|Two]] and ' +
  '[cite:airfreight], then [[c.md]] end'

it('stores what a field for plain text would hold, whatever is typed or deleted', () => {
  const random = randomNumbers(3)
  const upTo = (count: number) => Math.floor(random() * count)
  for (let round = 0; round < 40; round += 1) {
    const document = open(`${LINE}\n`)
    const { editor } = document
    let plain = LINE
    for (let step = 0; step < 10; step += 1) {
      const from = 1 + upTo(plain.length - 4)
      const to = from + (random() < 0.5 ? 0 : 1 + upTo(3))
      const typed = 'abz./|:'.charAt(upTo(8))
      const { state, view } = editor
      const selection = TextSelection.create(state.doc, from + 1, to + 1)
      view.dispatch(state.tr.setSelection(selection))
      view.dispatch(editor.state.tr.insertText(typed))
      plain = plain.slice(0, from) + typed + plain.slice(to)
      expect(editor.state.doc.textContent).toBe(plain)
    }
    expect(document.text()).toBe(`${plain}\n`)
  }
})
