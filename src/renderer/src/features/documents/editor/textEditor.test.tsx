import { afterEach, describe, expect, it } from 'vitest'
import { createDocumentEditor, type DocumentEditor } from './createDocumentEditor'
import { createTextEditor } from './textEditor'

const opened: DocumentEditor[] = []
afterEach(() => opened.splice(0).forEach((each) => each.destroy()))

function open(text: string) {
  const field = createTextEditor({ text, label: 'Text', placeholder: '', onChange: () => {} })
  opened.push(field)
  return field
}

const underlinedIn = ({ editor }: DocumentEditor) =>
  [...editor.view.dom.querySelectorAll('u')].map((words) => words.textContent)

const HTML_TABLE =
  '<table>\n<tr>\n<th>a</th>\n<th>b</th>\n</tr>\n<tr>\n<td colspan="2"><u>c</u> d</td>\n</tr>\n</table>'

describe('underlined words', () => {
  it.each([
    ['Dear <u>Clara</u>, hello', ['Clara']],
    ['Dear <u>**Clara** *Costa*</u>, hello', ['Clara', ' ', 'Costa']],
    ['Dear **old <u>Clara</u>**, hello', ['Clara']],
    ['See [the <u>prices</u>](https://a.example)', ['prices']],
    ['<u>[Prices](https://a.example) of all</u> lamps', ['Prices', ' of all']],
    ['> Dear <u>Clara\n> Costa</u>, hello', ['ClaraCosta']],
    ['- <u>one</u>\n- two', ['one']],
    ['| a | b |\n| - | - |\n| <u>c</u> | d |', ['c']],
    [HTML_TABLE, ['c']],
  ])('in %j are read, and written the same way', (text, words) => {
    const field = open(text)
    expect(underlinedIn(field)).toEqual(words)
    const copy = open('')
    copy.editor.commands.setContent(field.editor.getJSON())
    expect(copy.text()).toBe(text)
  })

  it.each([
    ['<U>Clara</U>, `<u>code</u>`, \\<u>signs\\</u>', ['Clara']],
    ['A lone </u>, and <u class="x">one of the author</u>.', []],
  ])('leave %j as it was written', (text, words) => {
    const field = open(text)
    expect(underlinedIn(field)).toEqual(words)
    field.editor.commands.insertContent(' New')
    expect(field.text()).toBe(`${text} New`)
  })

  it.each(['Dear <u>Clara</u>', HTML_TABLE])('are the author’s own in the document %j', (text) => {
    const page = createDocumentEditor({ text, onChange: () => {} })
    opened.push(page)
    page.start()
    expect(underlinedIn(page)).toEqual([])
    expect(page.text()).toBe(text)
  })

  it('are pasted into letters, and as plain ones into documents', () => {
    const pasted = '<p>Dear <span style="text-decoration: underline">Clara</span></p>'
    const letter = open('')
    letter.editor.view.pasteHTML(pasted)
    expect(letter.text()).toBe('Dear <u>Clara</u>')

    const page = createDocumentEditor({ text: '', onChange: () => {} })
    opened.push(page)
    page.start()
    page.editor.view.pasteHTML(pasted)
    expect(page.text()).toBe('Dear Clara')
  })
})

it.each([
  ['www.example.com', 'http://www.example.com', 'www.example.com'],
  ['clara@lumen.com', 'mailto:clara@lumen.com', 'clara@lumen.com'],
  ['lumen.com', 'http://lumen.com', '[lumen.com](http://lumen.com)'],
])('writes the link %s as it reads back', (address, href, written) => {
  const field = open('')
  const link = { type: 'text', text: address, marks: [{ type: 'link', attrs: { href } }] }
  field.editor.commands.setContent({ type: 'paragraph', content: [link] })
  expect(field.text()).toBe(written)
})
