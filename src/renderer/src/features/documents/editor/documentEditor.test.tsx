import type { Editor } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { rememberCopied } from '@renderer/features/markdown'
import { filterSlashMenuItems, SLASH_MENU_ITEMS } from './blocks/slashMenuItems'
import { createDocumentEditor, type DocumentEditor } from './createDocumentEditor'
import { renderColumnWidths } from './tables/columnWidths'
import {
  activeTable,
  appendTableAxis,
  duplicateTableAxis,
  moveTableAxis,
  selectTableAxis,
} from './tables/tableActions'

const opened: DocumentEditor[] = []
afterEach(() => opened.splice(0).forEach((each) => each.destroy()))

function open(text: string, onChange = () => {}) {
  const document = createDocumentEditor({ text, onChange })
  document.start()
  opened.push(document)
  return document
}

/** Puts the caret right behind these words. */
function putCaretAfter(editor: Editor, words: string) {
  editor.state.doc.descendants((node, position) => {
    const at = node.text?.indexOf(words) ?? -1
    if (at < 0) return
    const caret = TextSelection.create(editor.state.doc, position + at + words.length)
    editor.view.dispatch(editor.state.tr.setSelection(caret))
  })
}

/** Letter by letter, as the browser tells it. */
function type({ view }: Editor, letters: string) {
  for (const letter of letters) {
    const { from, to } = view.state.selection
    const insert = () => view.state.tr.insertText(letter, from, to)
    const isTaken = view.someProp('handleTextInput', (take) => take(view, from, to, letter, insert))
    if (!isTaken) view.dispatch(insert())
  }
}

/** Presses Control and V, with Shift for plain text. */
function paste({ view }: Editor, copied: string, isPlain = false) {
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', copied)
  view.dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'v', shiftKey: isPlain }))
  view.dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }))
}

function textAfterPaste(copied: string, { before = '', isPlain = false } = {}) {
  const { editor, text } = open(before)
  editor.commands.focus('end')
  paste(editor, copied, isPlain)
  return text()
}

const TEXT = `---
name: Plan
---

First   line with [[Wiki_link]]
wrapped by hand.

* one
* two

***

Last line`

describe('an edited document', () => {
  it.each(['<div>Box</div>', '![Lamp](lamp.png)', '***', '[a]: https://loomwell.example'])(
    'keeps %s at its end when somebody begins to write',
    (last) => {
      for (const stored of [last, `Words\n\n${last}\n`]) {
        const { editor, text } = open(stored)
        type(editor, 'New')
        expect(text()).toContain(last)
        expect(text()).toContain('New')
      }
    },
  )

  it.each(['*a_', '[', '> ', '**a `b'])('writes thousands of %s as they were pasted', (signs) => {
    const pasted = signs.repeat(50_000).trim()
    const { editor, text } = open('Words\n\nMore\n')
    putCaretAfter(editor, 'Words')
    editor.view.dispatch(editor.state.tr.insertText(pasted))
    expect(text()).toBe(`Words${pasted}\n\nMore\n`)
  })

  it('is the stored text again after undo, and after Enter and Backspace', () => {
    const { editor, text } = open(TEXT)
    putCaretAfter(editor, 'one')
    editor.commands.insertContent(' more')
    expect(text()).toBe(TEXT.replace('* one', '* one more'))
    editor.commands.undo()
    expect(text()).toBe(TEXT)
    putCaretAfter(editor, 'wrapped')
    editor.commands.splitBlock()
    editor.commands.joinBackward()
    expect(text()).toBe(TEXT)
  })

  it('is copied without gaps into programs that take text alone', () => {
    const { editor } = open('Words\n\n- one\n- two\n  - more\n\n| a | b |\n| - | - |\n| c | d |\n')
    const { text } = editor.view.serializeForClipboard(editor.state.doc.slice(0))
    expect(text).toBe('Words\n\none\ntwo\nmore\n\na\tb\nc\td')
  })

  it.each([
    ['One ', '**One** two three\n'],
    [' two ', 'One **two** three\n'],
    [' ', 'One two three\n'],
  ])('writes no signs for the blanks around the bold words %j', (words, written) => {
    const { editor, text } = open('One two three\n')
    const from = 1 + editor.state.doc.textContent.indexOf(words)
    editor
      .chain()
      .setTextSelection({ from, to: from + words.length })
      .toggleBold()
      .run()
    expect(text()).toBe(written)
  })

  it.each([
    ['2 * 3 * 4', '2 * 3 * 4'],
    ['a ** b ** or ~~ c ~~', 'a ** b ** or ~~ c ~~'],
    ['a *b* and **c d** e', 'a *b* and **c d** e'],
    ['- [ ] one', '- [ ] one'],
    ['- [x] one', '- [x] one'],
  ])('is stored as it was typed: %s', (typed, written) => {
    const { editor, text } = open('')
    type(editor, typed)
    expect(text()).toBe(written)
  })

  it('shows the tasks of a list as soon as all its items have boxes', () => {
    const { editor, text } = open('- [ ] one\n- two\n')
    putCaretAfter(editor, 'two')
    editor.commands.setTextSelection(editor.state.selection.$from.start())
    type(editor, '[x] and ')
    expect(editor.state.doc.firstChild?.type.name).toBe('taskList')
    expect(text()).toBe('- [ ] one\n- [x] and two\n')
  })

  it.each([
    ['a paragraph', 'One^\n\nTwo\n', 'One\\\nmore\n\nTwo\n'],
    ['an item', '- One^\n- Two\n', '- One\\\n  more\n- Two\n'],
    ['a cell', '| a |\n|---|\n| One^ |\n', '| a |\n|---|\n| One<br>more |\n'],
  ])('has a new line in %s once there is something in it', (_, before, after) => {
    const { editor, text } = open(before.replace('^', ''))
    putCaretAfter(editor, 'One')
    editor.commands.setHardBreak()
    expect(text()).toBe(before.replace('^', ''))
    type(editor, 'more')
    expect(text()).toBe(after)
    const again = open(after)
    putCaretAfter(again.editor, 'more')
    type(again.editor, '!')
    expect(again.text()).toBe(after.replace('more', 'more!'))
  })

  it.each(['[plan][]', '[Plan]', '[plan][p]'])(
    'keeps the label of %s when its words change',
    (link) => {
      const rest = '__and__ the rest\nof it, see [plan].\n\n[plan]: https://a.example\n[p]: /p\n'
      const { editor, text } = open(`A ${link} ${rest}`)
      editor.commands.setTextSelection('A pla'.length + 1)
      type(editor, 'ce')
      const label = link === '[plan][p]' ? 'p' : link.slice(1, 5)
      expect(text()).toBe(`A [${link.slice(1, 4)}cen][${label}] ${rest}`)
    },
  )

  it('keeps a tag that was typed into a heading', () => {
    const { editor, text } = open('# Title\n')
    putCaretAfter(editor, 'Title')
    editor.commands.insertContent({ type: 'text', text: ' of <Button>' })
    expect(text()).toBe('# Title of \\<Button>\n')
    expect(open(text()).editor.state.doc.textContent).toBe('Title of <Button>')
  })

  it('keeps the form of an answer that is pasted', () => {
    const answer = '- One point'
    expect(textAfterPaste(answer)).toBe('\\- One point')
    rememberCopied(answer)
    expect(textAfterPaste(answer)).toBe(answer)
    expect(textAfterPaste(answer, { isPlain: true })).toBe('\\- One point')
  })

  it.each([
    '# Plan',
    'Milk:\n\n- one\n- two',
    '1. one\n2. two',
    '| a | b |\n| - | - |\n| 1 | 2 |',
    '```\nif x:\n    go()\n```',
    '> As she said',
    'See [the plan](https://example.com/plan).',
    '# lamp\n\nDrives a lamp.\n\n## Usage',
  ])('keeps the form of Markdown that is pasted: %j', (copied) => {
    expect(textAfterPaste(copied.replaceAll('\n', '\r\n')).trim()).toBe(copied)
    expect(textAfterPaste(copied, { isPlain: true }).trim()).not.toBe(copied)
    expect(textAfterPaste(copied, { before: '```\n\n```' })).toBe(
      copied.includes('```') ? `\`\`\`\`\n${copied}\n\`\`\`\`` : `\`\`\`\n${copied}\n\`\`\``,
    )
  })

  it.each([
    ['- one', '\\- one'],
    ['> 50 people', '\\> 50 people'],
    ['3. May\n10. May', '3\\. May\n\n10\\. May'],
    ['Regards\n---\nInes', 'Regards\n\n\\---\n\nInes'],
    ['calls[name](event)', 'calls\\[name]\\(event)'],
  ])('pastes a text as it stands that only looks a little like Markdown: %j', (copied, written) => {
    expect(textAfterPaste(copied)).toBe(written)
  })

  it.each([
    ['a heading with its text', '# Plan\nWe start on Monday.', true],
    ['a list with its name', 'Milk:\n- one\n- two', true],
    ['a list apart from its name', 'todo:\n\n- one\n- two', true],
    ['a comment', '# install it', false],
    ['commands', '# Install it\nnpm ci\n\n# Test it\nnpm test', false],
    ['a script', '#!/bin/sh\n# Install it\nnpm ci', false],
    ['variables', '# Where it runs\nPORT=80', false],
    ['sections', '# Server\n[server]\nport = 80', false],
    ['steps of an image', '# Smaller\nFROM node:20', false],
    ['settings', '# Runs daily\non: push\nsteps:\n  - run: npm ci\n  - run: npm test', false],
    ['settings without a comment', 'services:\n  - web\n  - data', false],
  ])('tells Markdown from code: %s', (_, copied, isMarkdown) => {
    const { editor } = open('')
    paste(editor, copied)
    const hasForm = /"(heading|bulletList)"/.test(JSON.stringify(editor.getJSON()))
    expect(hasForm).toBe(isMarkdown)
  })

  it('shows front matter that is pasted, and takes all back with one Undo', () => {
    const { editor, text } = open('Before')
    editor.commands.focus('end')
    type(editor, '!')
    paste(editor, '---\nname: Plan\n---\n\n# Plan')
    expect(text()).toBe('Before!\n\n```yaml\n---\nname: Plan\n---\n```\n\n# Plan')
    editor.commands.undo()
    expect(text()).toBe('Before!')
  })

  it('takes a table that is pasted after some text at the end', () => {
    const { editor, text } = open('First\n')
    editor.commands.focus('end')
    const table = '<table><tr><th>Who</th></tr><tr><td>Ines</td></tr></table>'
    const paste = new ClipboardEvent('paste', { clipboardData: new DataTransfer() })
    editor.view.pasteHTML(`<p>, and then</p><p>More</p>${table}`, paste)
    expect(text()).toMatch(/^First, and then\n\nMore\n\n\| Who\s.*\n\| Ines/s)
  })

  it.each([
    [
      'a spreadsheet',
      `<table><colgroup><col width=64 span=2></colgroup><tr><td width=64>Month</td><td>Sold</td></tr>
        <tr><td>Jan</td><td align=right>1,200</td></tr><tr><td>Feb</td><td align=right>900</td></tr></table>`,
      '| Month | Sold |\n| - | -: |\n| Jan | 1,200 |\n| Feb | 900 |',
    ],
    [
      'a letter',
      [
        ['l0 level1', '·', 'One'],
        ['l0 level2', 'o', 'Inner'],
        ['l0 level1', '·', 'Two'],
        ['l1 level1', '1.', 'First'],
      ]
        .map(
          ([
            place,
            sign,
            words,
          ]) => `<p class=MsoListParagraph style='text-indent:-18pt;mso-list:${place} lfo1'>
            <span style='mso-list:Ignore'>${sign}<span>&nbsp;&nbsp; </span></span>${words}<o:p></o:p></p>`,
        )
        .join(''),
      '- One\n  - Inner\n- Two\n\n1. First',
    ],
  ])('makes Markdown of what is copied from %s', (_, html, markdown) => {
    const { editor, text } = open('')
    editor.view.pasteHTML(html, new ClipboardEvent('paste'))
    expect(text().trim()).toBe(markdown)
  })

  it('shows code that wraps as one piece, and leaves it as it is stored', () => {
    const { editor, text } = open('Run `npm\ntest` first\n')
    expect(editor.state.doc.textContent).toBe('Run npm test first')
    putCaretAfter(editor, 'first')
    editor.commands.insertContent(' of all')
    expect(text()).toBe('Run `npm\ntest` first of all\n')
  })

  it('takes in the change of somebody else, and undoes only its own', () => {
    const onChange = vi.fn()
    const { editor, text, showText } = open(TEXT, onChange)
    putCaretAfter(editor, 'Last')
    editor.commands.insertContent(' own')
    expect(onChange).toHaveBeenCalledTimes(1)
    const theirs = text().replace('* two', '* two\n* three').replace('First', 'The first')
    showText(theirs)
    expect(onChange).toHaveBeenCalledTimes(1)
    expect(text()).toBe(theirs)
    expect(editor.state.selection.$from.parent.textContent).toBe('Last own line')
    expect(editor.state.selection.$from.parentOffset).toBe('Last own'.length)
    editor.commands.undo()
    expect(text()).toBe(theirs.replace(' own', ''))
  })

  it.each([
    ['between two changed blocks', 'a\n\nmy ^words\n\nb\n', 'A\n\nmy ^words\n\nB\n'],
    ['between two changed words', 'one two^ three\n', 'One two^ Three\n'],
    ['in a list', '- a\n- my ^words\n- b\n', '- A\n- new\n- my ^words\n- B\n'],
    ['in a line that became a heading', 'a\n\nmy ^words\n', '# A\n\n## my ^words\n'],
    ['in a task that was done', '- [ ] a\n- [ ] my ^words\n', '- [x] A\n- [x] my ^words\n'],
    ['in a changed line between new ones', 'my ^own words\n', 'new\n\nmy ^words\n\nnew\n'],
    [
      'in a table',
      '| a | b |\n|---|---|\n| my ^words | d |\n',
      '| A | b |\n|---|---|\n| my ^words | D |\n',
    ],
    ['at the end of a line that goes on', 'a\n\nmy words^\n', 'A\n\nmy words and yours^\n'],
  ])('keeps the caret %s', (_, mine, theirs) => {
    const { editor, text, showText } = open(mine)
    putCaretAfter(editor, '^')
    const { from } = editor.state.selection
    editor.commands.deleteRange({ from: from - 1, to: from })
    showText(theirs.replace('^', ''))
    editor.commands.insertContent('^')
    expect(text()).toBe(theirs)
  })

  it('keeps a new line and a typed blank when somebody else writes', () => {
    const { editor, text, showText } = open('a\n\nmy\n\nb\n')
    putCaretAfter(editor, 'my')
    editor.commands.splitBlock()
    showText('A\n\nmy\n\nb\n')
    editor.commands.insertContent('new ')
    showText('A\n\nmy\n\nnew\n\nB\n')
    editor.commands.insertContent('words')
    expect(text()).toBe('A\n\nmy\n\nnew words\n\nB\n')
  })

  it.each(['- [ ] a', '- [ ] a\n  - [x] b', 'a'])(
    'keeps the caret in a new task below %j when somebody else writes',
    (stored) => {
      const { editor, text, showText } = open(`${stored}\n\nEnd\n`)
      putCaretAfter(editor, 'a')
      editor.commands.keyboardShortcut('Enter')
      if (stored === 'a') editor.commands.toggleTaskList()
      showText(text().replace('End', 'The end'))
      type(editor, 'new')
      expect(text()).toContain('\n- [ ] new\n')
    },
  )

  it('has its caret at once when it is given the focus back', () => {
    const { editor } = open(TEXT)
    document.body.append(editor.view.dom)
    putCaretAfter(editor, 'Last')
    getSelection()?.collapse(editor.view.dom, 0)
    editor.view.dom.focus()
    expect(getSelection()?.anchorNode?.textContent).toBe('Last line')
    expect(getSelection()?.anchorOffset).toBe('Last'.length)
    editor.view.dom.remove()
  })

  it.each([
    ['', 'New', 'New'],
    ['---\na: b\n---', 'New', '---\na: b\n---\nNew'],
    ['\n', 'New', 'New\n'],
  ])('that was empty (%j) takes its first words', (stored, words, expected) => {
    const { editor, text } = open(stored)
    expect(text()).toBe(stored)
    editor.commands.insertContent(words)
    expect(text()).toBe(expected)
  })

  it.each([
    ['**a**\n- gone\n---\nb\n', 'gone', '**a**\n\n---\nb\n'],
    [
      'See [the\nnotes].\n\ngone\n\nb\n\n[the notes]: x\n',
      'gone',
      'See [the\nnotes].\n\nb\n\n[the notes]: x\n',
    ],
    ['See [a].\n\ngone\n\nb\n\n[a]: x\n\n[a]: y\n', 'gone', 'See [a].\n\nb\n\n[a]: x\n\n[a]: y\n'],
  ])('has no sign of a block that was deleted from %j', (stored, gone, left) => {
    const { editor, text } = open(stored)
    putCaretAfter(editor, gone)
    const { $from } = editor.state.selection
    editor.view.dispatch(editor.state.tr.delete($from.before(1), $from.after(1)))
    expect(text()).toBe(left)
  })

  it('keeps what a link needs when the quote is deleted that defines it', () => {
    const { editor, text } = open('See [Straße].\n\n> [STRASSE]:\n> x\n')
    const { doc, tr } = editor.state
    editor.view.dispatch(tr.delete(doc.child(0).nodeSize, doc.content.size))
    expect(text()).toBe('See [Straße].\n\n[STRASSE]:\nx\n')
  })

  it('keeps two lists apart when somebody types in one of them', () => {
    const { editor, text } = open('* a\n\n+ b\n')
    putCaretAfter(editor, 'b')
    type(editor, '!')
    expect(text()).toBe('* a\n\n+ b!\n')
  })

  it('keeps what is written below code out of it, also if that was never closed', () => {
    const { editor, text } = open('```\ncode\n')
    editor.commands.insertContentAt(editor.state.doc.content.size, '<p>Words</p>')
    expect(text()).toBe('```\ncode\n```\n\nWords')
  })

  it('keeps indented code apart from a list when nothing is left between them', () => {
    const { editor, text } = open('- a\n\nbetween\n\n    code\n')
    putCaretAfter(editor, 'between')
    editor.commands.deleteNode('paragraph')
    expect(text()).toBe('- a\n\n```\ncode\n```\n')
  })

  it('counts from the same number when the first item is deleted', () => {
    const { editor, text } = open('5. a\n6. b\n7. c\n')
    putCaretAfter(editor, 'a')
    editor.commands.deleteNode('listItem')
    expect(text()).toBe('5. b\n6. c\n')
  })

  it('gives a new item the number that all have', () => {
    const { editor, text } = open('1. a\n1. b\n1. c\n')
    putCaretAfter(editor, 'b')
    editor.commands.splitListItem('listItem')
    type(editor, 'new')
    expect(text()).toBe('1. a\n1. b\n1. new\n1. c\n')
  })

  it('joins two lists when nothing is left between them', () => {
    const { editor, text } = open('- a\n\nbetween\n\n- b\n')
    putCaretAfter(editor, 'between')
    editor.commands.deleteNode('paragraph')
    expect(editor.state.doc.firstChild?.childCount).toBe(2)
    expect(text()).toBe('- a\n- b\n')
  })

  it.each([
    ['a\n\n   - b\n   - c\n\nd\n\n1. e\n', 'a\n\n1. e\n\n- b\n- c\n\nd\n'],
    ['+ a\n\n- b\n\n+ [ ] c\n', '+ a\n\n- [ ] c\n\n* b\n'],
  ])('keeps lists apart when another kind is dragged between them: %j', (stored, written) => {
    const { editor, text } = open(stored)
    const { doc, tr } = editor.state
    const dragged = doc.child(doc.childCount - 1)
    const start = doc.content.size - dragged.nodeSize
    editor.view.dispatch(tr.delete(start, doc.content.size).insert(doc.child(0).nodeSize, dragged))
    expect(text()).toBe(written)
  })

  it('joins lists in two places at once when somebody drags one between them to another', () => {
    const { editor, text } = open('Words\n\n1. a\n\n- x\n\n2. b\n\nMore\n\n- y\n')
    const { doc, tr } = editor.state
    const dragged = doc.child(2)
    const start = doc.child(0).nodeSize + doc.child(1).nodeSize
    editor.view.dispatch(
      tr.insert(doc.content.size, dragged).delete(start, start + dragged.nodeSize),
    )
    expect(text()).toBe('Words\n\n1. a\n2. b\n\nMore\n\n- y\n- x\n')
  })
})

describe('the slash menu', () => {
  it.each([
    ['', SLASH_MENU_ITEMS.map(({ title }) => title)],
    [' HEAD ', ['Heading 1', 'Heading 2', 'Heading 3']],
    ['list', ['Bullet list', 'Numbered list', 'To-do list']],
    ['1 h1', ['Heading 1']],
    ['zzz', []],
  ])('offers for %j', (query, titles) => {
    expect(filterSlashMenuItems(query).map(({ title }) => title)).toEqual(titles)
  })

  it.each([
    ['Heading 2', '##\n'],
    ['Callout', '> 💡\n'],
    ['Divider', '---\n'],
    ['Table', '| | | |\n| - | - | - |\n| | | |\n| | | |\n'],
  ])('replaces what was typed by "%s"', (title, written) => {
    const { editor, text } = open('Before\n')
    putCaretAfter(editor, 'Before')
    editor.commands.splitBlock()
    editor.commands.insertContent('/x')
    const { from } = editor.state.selection
    const item = SLASH_MENU_ITEMS.find((each) => each.title === title)
    item?.command(editor, { from: from - 2, to: from })
    const tidy = text().replace(/ {2,}/g, ' ')
    expect(tidy).toBe(`Before\n\n${written}`)
  })
})

const TABLE = '| Who | What |\n|:-|---|\n| Ines | **plug** |\n| Tomás | prices |\n'

describe('a table', () => {
  it('moves, copies and appends rows and columns', () => {
    const { editor, text } = open(TABLE)
    putCaretAfter(editor, 'Ines')
    expect(moveTableAxis(editor, 'row', 1)).toBe(true)
    expect(text()).toMatch(/Tomás[^]*Ines/)
    expect(moveTableAxis(editor, 'row', 1, false)).toBe(false)
    editor.commands.undo()

    putCaretAfter(editor, 'plug')
    expect(duplicateTableAxis(editor, 'column')).toBe(true)
    expect(text()).toMatch(/Ines +\| \*\*plug\*\* +\| \*\*plug\*\*/)
    expect(activeTable(editor.state)).toMatchObject({ row: 1, column: 2 })
    editor.commands.undo()

    putCaretAfter(editor, 'Who')
    appendTableAxis(editor, 'row')
    expect(activeTable(editor.state)).toMatchObject({ row: 2, map: { height: 4 } })
    expect(text()).toBe(`${TABLE.trimEnd()}\n| | |\n`)
    const newRow = editor.state.doc.firstChild?.lastChild
    expect(newRow?.children.map(({ attrs }) => attrs.align)).toEqual(['left', null])
    editor.commands.undo()
    expect(text()).toBe(TABLE)
  })

  it('is written as HTML when Markdown cannot hold it, and read back as a table', () => {
    const { editor, text } = open(TABLE)
    putCaretAfter(editor, 'Ines')
    selectTableAxis(editor, 'row')
    editor.commands.mergeCells()
    expect(text()).toContain('<td align="left" colspan="2">')
    expect(open(text()).editor.state.doc.textContent).toBe(editor.state.doc.textContent)
    putCaretAfter(editor, 'Tomás')
    expect(moveTableAxis(editor, 'row', -1)).toBe(false)
    expect(duplicateTableAxis(editor, 'row')).toBe(false)
  })

  it.each([
    ['![Lamp](lamp.png) X<sup>1</sup>', '<img src="lamp.png" alt="Lamp"> X<sup>1</sup>'],
    ['![Lamp][lamp]', '<img src="lamp.png" alt="Lamp">'],
    ['[![Lamp](lamp.png)](a.md)', '<a href="a.md"><img src="lamp.png" alt="Lamp"></a>'],
    ['[Plan](a.md "Ours")', '<a href="a.md" title="Ours">Plan</a>'],
  ])('keeps %s, and can still be edited, once a column has a width', (words, html) => {
    const { editor, text } = open(`| a |\n|---|\n| hi ${words} |\n\n[lamp]: lamp.png\n`)
    putCaretAfter(editor, 'hi')
    type(editor, '!')
    expect(text()).toContain(`| hi! ${words} |`)
    editor.commands.undo()
    putCaretAfter(editor, 'a')
    editor.commands.setCellAttribute('colwidth', [100])
    const written = text()
    expect(written).toContain(`>hi ${html}</td>`)
    const again = open(written)
    putCaretAfter(again.editor, 'hi')
    again.editor.commands.insertContent('!')
    expect(again.text()).toBe(written.replace('hi', 'hi!'))
  })

  it.each([
    '<td><div onclick="run( )">Own</div></td>',
    '</tr>\n<tr class="late"><!-- soon --><td><a href="b.md" target="_blank">b</a></td>',
  ])("keeps an author's own %s", (own) => {
    const { editor, text } = open(`<table>\n<tr><th>a</th>${own}</tr>\n</table>\n\nMore\n`)
    putCaretAfter(editor, 'a')
    editor.commands.insertContent(' b')
    putCaretAfter(editor, 'More')
    editor.commands.insertContent('!')
    expect(text()).toBe(`<table>\n<tr><th>a b</th>${own}</tr>\n</table>\n\nMore!\n`)
  })

  it.each([
    [[100, 0], { colwidth: '100,0' }],
    [[100, 60], { colwidth: '100,60', style: 'width: 160px; max-width: none' }],
    [[100, -1], {}],
    [[0, 0], {}],
    [null, {}],
  ])('writes the widths %j', (colwidth, attributes) => {
    expect(renderColumnWidths({ colwidth })).toEqual(attributes)
  })
})
