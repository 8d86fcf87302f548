import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import {
  type EditorState,
  Plugin,
  PluginKey,
  TextSelection,
  type Transaction,
} from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import type { CitationSource } from '@renderer/features/markdown'
import { type DialectPiece, dialectPieces } from './dialectText'
import './dialectMarks.css'

interface DialectMarksOptions {
  /** What the document cites. */
  citations: () => readonly CitationSource[]
}

interface Marks {
  all: DecorationSet
  /** The caret, or both ends of a selection. What they touch shows all of its text. */
  ends: readonly number[]
}

/** What a decoration does. Those that fold are left out near the caret. */
interface MarkSpec {
  role: 'whole' | 'text' | 'foldedStart' | 'foldedEnd' | 'foldedLook'
  title?: string | undefined
}

const key = new PluginKey<Marks>('dialectMarks')

/**
 * Wiki links, citations and formulas are plain text to the editor. They look as in the reader until the caret
 * comes near. What is folded away has no size, but remains text to the browser: every key and every letter goes
 * where it would go in plain text.
 */
export const DialectMarks = Extension.create<DialectMarksOptions>({
  name: 'dialectMarks',
  addOptions: () => ({ citations: () => [] }),
  addProseMirrorPlugins() {
    const read = (doc: Node, from: number, to: number) =>
      marksIn(doc, from, to, this.options.citations)
    return [
      new Plugin<Marks>({
        key,
        state: {
          init: (_, { doc, selection }) => ({
            all: DecorationSet.create(doc, read(doc, 0, doc.content.size)),
            ends: [selection.from, selection.to],
          }),
          apply: (change, { all, ends }) => ({
            all: readAgain(change, all, read),
            // Nothing moves under a pressed pointer, nor beside words that an input method still composes.
            ends: isUnfinished(change)
              ? ends.map((end) => change.mapping.map(end, -1))
              : [change.selection.from, change.selection.to],
          }),
        },
        props: {
          decorations: shownMarks,
          createSelectionBetween(view, $anchor, $head) {
            // Asked about typed text too, before it belongs to the state: then the caret is where it belongs.
            if ($head.doc !== view.state.doc) return null
            const marks = shownMarks(view.state)
            const anchor = besideFolded(marks, $anchor.pos)
            const head = besideFolded(marks, $head.pos)
            const isMoved = anchor !== $anchor.pos || head !== $head.pos
            return isMoved ? TextSelection.create(view.state.doc, anchor, head) : null
          },
          handleDOMEvents: {
            mousedown(view, press) {
              const isDouble = press.detail === 2 && press.button === 0
              if (isDouble && selectWordAtCaret(view)) press.preventDefault()
              // The browser tells of a new selection only after the click.
              const finish = () =>
                setTimeout(() => !view.isDestroyed && view.dispatch(view.state.tr))
              view.dom.ownerDocument.addEventListener('mouseup', finish, { once: true })
            },
            // An input method that replaces a selection can leave its first letter behind.
            compositionstart(view) {
              const { selection, tr } = view.state
              const isReplaced = selection instanceof TextSelection && !selection.empty
              if (isReplaced) view.dispatch(tr.deleteSelection())
            },
          },
        },
      }),
    ]
  },
})

const isUnfinished = (change: Transaction): boolean =>
  change.getMeta('pointer') === true || change.getMeta('composition') !== undefined

const hasRole =
  (...roles: MarkSpec['role'][]) =>
  (spec: object) =>
    'role' in spec && roles.some((role) => role === spec.role)

const isWhole = hasRole('whole')
const isFolded = hasRole('foldedStart', 'foldedEnd', 'foldedLook')
const isFoldedText = hasRole('foldedStart', 'foldedEnd')

function shownMarks(state: EditorState): DecorationSet {
  const { all, ends } = key.getState(state) ?? { all: DecorationSet.empty, ends: [] }
  const near = ends.flatMap((end) => all.find(end, end, isWhole))
  return all.remove(
    near.flatMap(({ from, to }) =>
      all.find(from, to, isFolded).filter((mark) => mark.from >= from && mark.to <= to),
    ),
  )
}

/** Who points at the end of a label means the place beside the link. */
function besideFolded(marks: DecorationSet, place: number): number {
  const [mark] = marks.find(place, place, isFoldedText)
  if (!mark) return place
  return mark.spec.role === 'foldedStart' ? mark.from : mark.to
}

/** The first click has unfolded the link and so moved the word away: the second one means it all the same. */
function selectWordAtCaret(view: EditorView): boolean {
  const { doc, selection, tr } = view.state
  const { $head, empty } = selection
  const isNear = key.getState(view.state)?.all.find($head.pos, $head.pos, isWhole).length
  if (!empty || !isNear) return false
  const text = $head.parent.textBetween(0, $head.parent.content.size, '\n', '\n')
  const word = Array.from(text.matchAll(/[\p{L}\p{M}\p{N}_]+/gu)).find(
    ({ index, 0: { length } }) =>
      index <= $head.parentOffset && index + length >= $head.parentOffset,
  )
  if (!word) return false
  const start = $head.start() + word.index
  view.dispatch(tr.setSelection(TextSelection.create(doc, start, start + word[0].length)))
  return true
}

function marksIn(
  doc: Node,
  from: number,
  to: number,
  citations: DialectMarksOptions['citations'],
): Decoration[] {
  const found: Decoration[] = []
  doc.nodesBetween(from, to, (node, position) => {
    if (!node.isTextblock || node.type.spec.code) return
    const text = node.children.map(readableText).join('')
    for (const piece of dialectPieces(text, citations)) found.push(...marksOf(piece, position + 1))
  })
  return found
}

/** Code and links mean what they say: line ends stand in their place. */
function readableText({ text, marks, nodeSize }: Node): string {
  const isTaken = marks.some(({ type }) => type.name === 'code' || type.name === 'link')
  return text === undefined || isTaken ? '\n'.repeat(nodeSize) : text
}

const FOLDED = { class: 'markdown-doc-folded', 'aria-hidden': 'true' }

function marksOf({ start, end, className, label, pill }: DialectPiece, at: number): Decoration[] {
  const mark = (from: number, to: number, attributes: object, spec: MarkSpec) =>
    from < to ? [Decoration.inline(at + from, at + to, { ...attributes }, spec)] : []
  if (label) {
    return [
      ...mark(start, end, { class: 'markdown-doc-dialect' }, { role: 'whole' }),
      ...mark(start, label.start, FOLDED, { role: 'foldedStart' }),
      ...mark(label.start, label.end, { class: className }, { role: 'text' }),
      ...mark(label.start, label.end, { class: 'markdown-doc-label' }, { role: 'foldedLook' }),
      ...mark(label.end, end, FOLDED, { role: 'foldedEnd' }),
    ]
  }
  if (!pill) return mark(start, end, { class: className }, { role: 'text' })
  const { kind, title } = pill
  const look = {
    nodeName: 'span',
    class: `${className} ${className}--${kind}`,
    'data-title': title,
  }
  return [
    ...mark(start, end, { class: 'markdown-doc-dialect' }, { role: 'whole' }),
    ...mark(start, start + 1, FOLDED, { role: 'foldedStart' }),
    ...mark(start + 1, end, FOLDED, { role: 'foldedEnd' }),
    ...mark(start, start + 1, look, { role: 'foldedLook', title }),
  ]
}

const nameOf = ({ from, to, spec }: Decoration) => [from, to, spec.role, spec.title].join()

/** Only the blocks that changed are read again, and only marks that are new there are drawn. */
function readAgain(
  change: Transaction,
  marks: DecorationSet,
  read: (doc: Node, from: number, to: number) => Decoration[],
): DecorationSet {
  if (!change.docChanged) return marks
  const { doc, mapping } = change
  let next = marks.map(mapping, doc)
  mapping.maps.forEach((map, at) => {
    map.forEach((_, __, start, end) => {
      const later = mapping.slice(at + 1)
      const first = doc.resolve(later.map(start, -1))
      const last = doc.resolve(later.map(end, 1))
      const from = first.depth > 0 ? first.before(1) : first.pos
      const to = last.depth > 0 ? last.after(1) : last.pos
      const found = new Map(read(doc, from, to).map((mark) => [nameOf(mark), mark]))
      const gone = next.find(from, to).filter((mark) => !found.delete(nameOf(mark)))
      next = next.remove(gone).add(doc, [...found.values()])
    })
  })
  return next
}
