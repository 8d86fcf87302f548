import { Editor, type Extensions } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { EditorState, Selection } from '@tiptap/pm/state'
import { EDITOR_EXTENSIONS } from './editorExtensions'
import { readMarkdown } from './markdown/readMarkdown'
import { writeMarkdown } from './markdown/writeMarkdown'

/** The toolbar covers the top; below, there is room for the next lines. */
const ROOM_AROUND_CARET = { top: 64, bottom: 96, left: 0, right: 0 }

export interface DocumentEditor {
  readonly editor: Editor
  /** Puts the text on the page, once its place there is ready: a long one is drawn only once. */
  start(): void
  /** The document as Markdown. Only what was edited differs from the text that was read. */
  text(): string
  /** Takes in another text; the caret and the person's own steps to undo stay. */
  showText(text: string): void
  destroy(): void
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
  extensions = EDITOR_EXTENSIONS,
  label = 'Markdown editor',
  onChange,
}: DocumentEditorOptions): DocumentEditor {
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
    },
    onUpdate: ({ transaction }) => {
      if (transaction.docChanged) onChange()
    },
  })
  const read = (markdown: string) => readMarkdown(markdown, editor.schema)
  const documentOf = ({ blocks }: typeof reading): Node => {
    const nodes = blocks.map(({ node }) => node)
    return editor.schema.node(
      'doc',
      null,
      nodes.length > 0 ? nodes : editor.schema.node('paragraph'),
    )
  }

  let reading = read(text)
  let isStarted = false
  editor.mount(document.createElement('div'))

  return {
    editor,
    start() {
      if (isStarted) return
      isStarted = true
      const doc = documentOf(reading)
      const { plugins } = editor.state
      const selection = Selection.atEnd(doc)
      editor.view.updateState(EditorState.create({ doc, plugins, selection }))
    },
    text: () => writeMarkdown(reading, isStarted ? editor.state.doc : documentOf(reading)),
    showText(newText) {
      reading = read(newText)
      if (!isStarted) return
      const change = replaceDifference(editor.state, documentOf(reading))
      if (!change) return
      editor.view.dispatch(change.setMeta('addToHistory', false).setMeta('preventUpdate', true))
    },
    destroy: () => editor.destroy(),
  }
}

/** Replaces as little as possible: words within one block, else whole blocks. */
function replaceDifference({ doc, tr }: EditorState, next: Node) {
  const start = doc.content.findDiffStart(next.content)
  const end = doc.content.findDiffEnd(next.content)
  if (start === null || !end) return null
  // Repeated words can make the two ends overlap.
  const overlap = Math.max(0, start - Math.min(end.a, end.b))
  const [to, newTo] = [end.a + overlap, end.b + overlap]
  const [from, last] = [doc.resolve(start), doc.resolve(to)]
  const [newFrom, newLast] = [next.resolve(start), next.resolve(newTo)]
  if (from.parent.isTextblock && from.sameParent(last) && newFrom.sameParent(newLast)) {
    return tr.replace(start, to, next.slice(start, newTo))
  }
  const before = Math.min(from.index(0), newFrom.index(0))
  const blocksAfter = Math.min(
    doc.childCount - Math.max(before, last.indexAfter(0)),
    next.childCount - Math.max(before, newLast.indexAfter(0)),
  )
  const positionOf = (node: Node, index: number) =>
    node.children.slice(0, index).reduce((sum, child) => sum + child.nodeSize, 0)
  return tr.replaceWith(
    positionOf(doc, before),
    positionOf(doc, doc.childCount - blocksAfter),
    next.children.slice(before, next.childCount - blocksAfter),
  )
}
