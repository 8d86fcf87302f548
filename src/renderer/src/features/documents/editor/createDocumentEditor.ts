import { Editor, type Extensions } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { Fragment, type Node, Slice } from '@tiptap/pm/model'
import { EditorState, Selection } from '@tiptap/pm/state'
import { isCopiedMarkdown } from '@renderer/features/markdown'
import { copiedText } from './copiedText'
import { documentExtensions } from './editorExtensions'
import { keepUnwritten } from './keepUnwritten'
import { readMarkdown } from './markdown/readMarkdown'
import { writeMarkdown } from './markdown/writeMarkdown'
import { tidyPastedHtml } from './pastedHtml'
import { isPlainlyMarkdown, readPasted } from './pastedMarkdown'
import { replaceDifference } from './replaceDifference'

/** The toolbar covers the top; below, there is room for the next lines. */
const ROOM_AROUND_CARET = { top: 64, bottom: 96, left: 0, right: 0 }

export interface DocumentEditor {
  readonly editor: Editor
  /** Puts the text on the page, once its place there is ready: a long one is drawn only once. */
  start(caret?: number): void
  /** The document as Markdown. Only what was edited differs from the text that was read. */
  text(): string
  /** Takes in another text; the caret and the person's own steps to undo stay. */
  showText(text: string): void
  destroy(): void
}

/** In a text: the first letter would replace a selected image. */
function selectionAt(doc: Node, caret: number): Selection {
  const place = doc.resolve(Math.min(caret, doc.content.size))
  return (
    Selection.findFrom(place, 1, true) ??
    Selection.findFrom(place, -1, true) ??
    Selection.atEnd(doc)
  )
}

interface DocumentEditorOptions {
  text: string
  /** Those of documents unless given. */
  extensions?: Extensions
  /** The name of the field. */
  label?: string
  /** Something was edited; never called for a text that was taken in. */
  onChange: () => void
}

export function createDocumentEditor({
  text,
  extensions = documentExtensions(),
  label = 'Markdown editor',
  onChange,
}: DocumentEditorOptions): DocumentEditor {
  /** Into code, or because the person wants it so: with Shift held. */
  let pastesAsItStands = false
  const editor = new Editor({
    element: null,
    extensions,
    injectCSS: false,
    editorProps: {
      scrollThreshold: ROOM_AROUND_CARET,
      scrollMargin: ROOM_AROUND_CARET,
      attributes: {
        class: 'markdown-doc-editor-content message-content',
        spellcheck: 'true',
        'aria-label': label,
      },
      clipboardTextSerializer: ({ content }) => copiedText(content),
      transformPastedHTML: tidyPastedHtml,
      transformPastedText(copied, isPlain) {
        pastesAsItStands = isPlain
        return copied
      },
      /** An answer keeps its form, like whatever plainly is Markdown; any other text is pasted as a text. */
      handlePaste(view, { clipboardData }) {
        const copied = clipboardData?.getData('text/plain')
        if (!copied || clipboardData?.getData('text/html') || pastesAsItStands) return false
        if (view.state.selection.$from.marks().some(({ type }) => type.spec.code)) return false
        const reading = readPasted(copied, editor.schema)
        if (!isCopiedMarkdown(copied) && !isPlainlyMarkdown(reading)) return false
        const nodes = reading.blocks.map(({ node }) => node)
        const joins = (node?: Node) => (node?.type.name === 'paragraph' ? 1 : 0)
        const slice = new Slice(Fragment.from(nodes), joins(nodes[0]), joins(nodes.at(-1)))
        const paste = view.state.tr.replaceSelection(slice).scrollIntoView().setMeta('paste', true)
        // Undo takes back nothing but this.
        view.dispatch(closeHistory(paste))
        return true
      },
      handleDOMEvents: {
        // Browsers put the caret at the start of a text that is given the focus back, and the next letter would land
        // there. A click chooses its own place afterwards.
        focus: (view) => view.focus(),
        // Browsers paste at once when the middle button is released, but may tell only later where it put the caret.
        mouseup(view, { button }) {
          if (button === 1) view.dom.ownerDocument.dispatchEvent(new Event('selectionchange'))
        },
      },
    },
    onUpdate: ({ transaction }) => {
      if (transaction.docChanged) onChange()
    },
  })
  const read = (markdown: string) => readMarkdown(markdown, editor.schema)
  const documentOf = ({ blocks }: typeof reading): Node => {
    const nodes = blocks.map(({ node }) => node)
    // Whoever writes at the end needs a place for it.
    if (nodes.at(-1)?.isAtom ?? true) nodes.push(editor.schema.node('paragraph'))
    return editor.schema.node('doc', null, nodes)
  }

  let reading = read(text)
  let isStarted = false
  editor.mount(document.createElement('div'))

  return {
    editor,
    start(caret = Infinity) {
      if (isStarted) return
      isStarted = true
      const doc = documentOf(reading)
      const { plugins } = editor.state
      editor.view.updateState(
        EditorState.create({ doc, plugins, selection: selectionAt(doc, caret) }),
      )
    },
    text: () => writeMarkdown(reading, isStarted ? editor.state.doc : documentOf(reading)),
    showText(newText) {
      reading = read(newText)
      if (!isStarted) return
      const { state } = editor
      const change = replaceDifference(state, keepUnwritten(state.doc, documentOf(reading)))
      if (!change) return
      editor.view.dispatch(change.setMeta('addToHistory', false).setMeta('preventUpdate', true))
    },
    destroy: () => editor.destroy(),
  }
}
