import { Extension } from '@tiptap/core'
import type { Node, Slice } from '@tiptap/pm/model'
import { NodeSelection, Plugin, PluginKey } from '@tiptap/pm/state'
import { dropPoint } from '@tiptap/pm/transform'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import './DragHandle.css'

interface ActiveDrag {
  from: number
  to: number
  node: Node
  slice: Slice
}

/** A grip beside the block under the pointer, by which it is dragged to another place. */
export const DragHandle = Extension.create({
  name: 'dragHandle',
  addProseMirrorPlugins() {
    let active: ActiveDrag | null = null
    return [
      new Plugin({
        key: new PluginKey('markdownDocDragHandle'),
        view: (view) =>
          createHandle(view, (drag) => {
            active = drag
          }),
        props: {
          decorations: ({ doc }) =>
            active &&
            DecorationSet.create(doc, [
              Decoration.node(active.from, active.to, { class: 'markdown-doc-dragging' }),
            ]),
          handleDrop(view, event) {
            const drag = active
            active = null
            return drag !== null && dropBlock(view, event, drag)
          },
        },
      }),
    ]
  },
})

/** The position before the top-level block at a position; undefined when there is none. */
function blockAt(view: EditorView, position: number): number | undefined {
  const { doc } = view.state
  if (position < 0 || position > doc.content.size) return undefined
  const place = doc.resolve(position)
  return place.depth > 0 ? place.before(1) : Math.min(position, doc.content.size)
}

function dropBlock(view: EditorView, event: DragEvent, { from, to, node, slice }: ActiveDrag) {
  const under = view.posAtCoords({ left: event.clientX, top: event.clientY })
  if (!under) return false
  const { state } = view
  const target = dropPoint(state.doc, under.pos, slice) ?? blockAt(view, under.pos)
  if (target === undefined) return false
  event.preventDefault()
  if (target >= from && target <= to) return true
  const change = state.tr.delete(from, to)
  const place = change.mapping.map(target)
  change.insert(place, node)
  if (change.doc.nodeAt(place)) change.setSelection(NodeSelection.create(change.doc, place))
  view.dispatch(change.scrollIntoView())
  return true
}

const MAX_FRAMES = 30
const GRIP = `<svg width="14" height="14" viewBox="0 0 14 14" fill="currentColor" aria-hidden="true">${[
  3, 7, 11,
]
  .flatMap((y) => [5, 9].map((x) => `<circle cx="${x}" cy="${y}" r="1.1"/>`))
  .join('')}</svg>`

/** Where a drag image is held: near its upper left corner. */
const GRAB_X = 12
const GRAB_Y = 24

function createHandle(view: EditorView, setActive: (drag: ActiveDrag | null) => void) {
  const handle = document.createElement('div')
  handle.className = 'markdown-doc-drag-handle'
  handle.draggable = true
  handle.hidden = true
  handle.innerHTML = GRIP

  let host: HTMLElement | null = null
  let hovered: number | undefined
  let ghost: HTMLElement | undefined
  let frame = 0

  function hide() {
    handle.hidden = true
    hovered = undefined
  }

  const elementAt = (position: number) => {
    const element = view.nodeDOM(position)
    return element instanceof HTMLElement ? element : undefined
  }

  function follow(event: PointerEvent) {
    if (event.composedPath().includes(handle)) return
    const under = view.posAtCoords({ left: event.clientX, top: event.clientY })
    if (!under || !host || !view.editable) return
    // A block that is drawn whole has no position inside.
    const block = blockAt(view, under.inside >= 0 ? under.inside : under.pos)
    const element = block === undefined ? undefined : elementAt(block)
    if (!element) return hide()
    hovered = block
    handle.hidden = false
    const top = element.getBoundingClientRect().top - host.getBoundingClientRect().top
    // The options of its first row stand beside a table: the grip takes the corner above them.
    const isTable = element.matches('.tableWrapper')
    handle.style.top = `${isTable ? top - handle.offsetHeight : top}px`
  }

  function start(event: DragEvent) {
    const { dataTransfer } = event
    const node = hovered === undefined ? null : view.state.doc.nodeAt(hovered)
    if (hovered === undefined || !dataTransfer || !node || !NodeSelection.isSelectable(node)) return
    view.focus()
    const selection = NodeSelection.create(view.state.doc, hovered)
    const slice = selection.content()
    dataTransfer.effectAllowed = 'move'
    const element = elementAt(hovered)
    if (element) showGhost(element, dataTransfer)
    view.dragging = { slice, move: true }
    setActive({ from: hovered, to: hovered + node.nodeSize, node, slice })
    view.dispatch(view.state.tr.setSelection(selection))
  }

  function showGhost(element: HTMLElement, dataTransfer: DataTransfer) {
    const { width, height } = element.getBoundingClientRect()
    dataTransfer.setData('text/plain', element.textContent || ' ')
    ghost = document.createElement('div')
    ghost.className = 'markdown-doc-editor-content message-content markdown-doc-drag-ghost'
    ghost.style.width = `${Math.round(width)}px`
    ghost.append(element.cloneNode(true))
    document.body.append(ghost)
    dataTransfer.setDragImage(ghost, GRAB_X, Math.min(GRAB_Y, height / 2))
  }

  function end() {
    view.dragging = null
    setActive(null)
    ghost?.remove()
    ghost = undefined
  }

  /** The editor gets its place in the page only after it was made. */
  function mount(framesLeft: number) {
    frame = requestAnimationFrame(() => {
      host = view.dom.parentElement
      if (!host?.isConnected) {
        if (framesLeft > 0) mount(framesLeft - 1)
        return
      }
      host.append(handle)
      host.addEventListener('pointermove', follow)
      host.addEventListener('pointerleave', hide)
    })
  }

  handle.addEventListener('dragstart', start)
  handle.addEventListener('dragend', () => {
    end()
    if (!view.isDestroyed) view.dispatch(view.state.tr)
  })
  mount(MAX_FRAMES)
  return {
    destroy() {
      cancelAnimationFrame(frame)
      host?.removeEventListener('pointermove', follow)
      host?.removeEventListener('pointerleave', hide)
      end()
      handle.remove()
    },
  }
}
