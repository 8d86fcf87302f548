import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import './FarBlocks.css'

const RESTING = 'markdown-doc-far-blocks'
/** A shorter text is drawn quickly enough, and gets by without the care that resting blocks need. */
const LONG_TEXT = 64_000
/** A person who drags an edge of the page brings many widths. */
const SETTLED_MS = 150

/**
 * For each key, a browser goes through all of an editable text. In a long one, blocks that nobody sees may rest: it
 * leaves them out, and they keep the height that they had, so that nothing moves.
 */
export const FarBlocks = Extension.create({
  name: 'farBlocks',
  addProseMirrorPlugins() {
    let drawAll = () => {}
    return [
      new Plugin({
        view(view) {
          const blocks = letFarBlocksRest(view)
          drawAll = blocks.drawAll
          return {
            destroy: blocks.destroy,
            update({ state: { doc } }, before) {
              // Many blocks at once were pasted or come from somebody else: they have no height yet.
              if (Math.abs(doc.childCount - before.doc.childCount) > 1) drawAll()
            },
          }
        },
        props: {
          handleDOMEvents: {
            // The browser moves a caret through drawn blocks only, and would leap over those that rest.
            keydown(view, { key }) {
              if (key.length > 1 && !isCaretInSight(view)) drawAll()
            },
          },
        },
      }),
    ]
  },
})

function isCaretInSight({ state, dom }: EditorView): boolean {
  const { $head } = state.selection
  const { top, bottom } = (dom.children[$head.index(0)] ?? dom).getBoundingClientRect()
  return bottom > 0 && top < innerHeight
}

function letFarBlocksRest(view: EditorView) {
  const { dom } = view
  let frame = 0
  let settling: ReturnType<typeof setTimeout> | undefined
  let width = 0

  /** For two frames. The browser remembers the height of each block that it has drawn. */
  function drawAll() {
    cancelAnimationFrame(frame)
    dom.classList.remove(RESTING)
    if (view.state.doc.content.size < LONG_TEXT) return
    frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => dom.classList.add(RESTING))
    })
  }

  // Lines that break elsewhere change the heights.
  const observer = new ResizeObserver(() => {
    if (dom.clientWidth === width) return
    const isFirst = width === 0
    width = dom.clientWidth
    clearTimeout(settling)
    settling = setTimeout(drawAll, isFirst ? 0 : SETTLED_MS)
  })
  observer.observe(dom)
  return {
    drawAll,
    destroy() {
      observer.disconnect()
      clearTimeout(settling)
      cancelAnimationFrame(frame)
    },
  }
}
