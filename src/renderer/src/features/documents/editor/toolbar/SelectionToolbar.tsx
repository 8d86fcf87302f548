import type { Editor } from '@tiptap/core'
import { NodeSelection } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import { useEditorState } from '@tiptap/react'
import { Link } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { TextPromptDialog } from '@renderer/kit/controls/TextPromptDialog'
import { pageZoom } from '@renderer/kit/lib/pageZoom'
import { MARK_BUTTONS } from './markButtons'
import './SelectionToolbar.css'
import { ToolButton } from './ToolButton'

/** The marks of selected words, right above them. */
export function SelectionToolbar({ editor }: { editor: Editor }) {
  const bar = useRef<HTMLDivElement>(null)
  const [isAskingForLink, setIsAskingForLink] = useState(false)
  const active = useEditorState({
    editor,
    selector: () => ({
      bold: editor.isActive('bold'),
      italic: editor.isActive('italic'),
      strike: editor.isActive('strike'),
      code: editor.isActive('code'),
      link: editor.isActive('link'),
    }),
  })
  useEffect(() => keepOverSelection(editor, bar.current), [editor])

  function toggleLink() {
    if (active.link) editor.chain().focus().unsetLink().run()
    else setIsAskingForLink(true)
  }
  const setLink = (href: string) => {
    if (!href) return
    editor.chain().focus().extendMarkRange('link').toggleLink({ href }).run()
  }

  return createPortal(
    <>
      <div
        ref={bar}
        className="floating-menu markdown-doc-bubble-menu"
        role="toolbar"
        aria-label="Selected text"
        hidden
        onMouseDown={(event) => event.preventDefault()}
      >
        {MARK_BUTTONS.map(({ mark, label, icon: Icon, toggle }) => (
          <ToolButton key={mark} label={label} isOn={active[mark]} onClick={() => toggle(editor)}>
            <Icon />
          </ToolButton>
        ))}
        <ToolButton label="Link" isOn={active.link} onClick={toggleLink}>
          <Link />
        </ToolButton>
      </div>
      {isAskingForLink && (
        <TextPromptDialog
          message="Link URL"
          placeholder="https://…"
          confirmLabel="Apply link"
          onAnswer={setLink}
          onClose={() => setIsAskingForLink(false)}
        />
      )}
    </>,
    document.body,
  )
}

const hasWords = ({ isEditable, isFocused, view, state: { selection } }: Editor): boolean =>
  isEditable &&
  isFocused &&
  !view.dragging &&
  !selection.empty &&
  !(selection instanceof NodeSelection) &&
  !(selection instanceof CellSelection)

/** Returns a function that stops it. */
function keepOverSelection(editor: Editor, bar: HTMLElement | null) {
  if (!bar) return
  function place() {
    if (!bar || editor.isDestroyed) return
    bar.hidden = !hasWords(editor)
    if (bar.hidden) return
    try {
      const { from, to } = editor.state.selection
      const [start, end] = [editor.view.coordsAtPos(from), editor.view.coordsAtPos(to)]
      const { left, top } = placeOverSelection(start, end, bar.getBoundingClientRect())
      bar.style.left = `${left / pageZoom()}px`
      bar.style.top = `${top / pageZoom()}px`
    } catch {
      // The page has not drawn the selection: there is no place to show the bar at.
      bar.hidden = true
    }
  }
  editor.on('transaction', place)
  window.addEventListener('scroll', place, true)
  return () => {
    editor.off('transaction', place)
    window.removeEventListener('scroll', place, true)
  }
}

const GAP = 8
const MARGIN = 8

interface Edge {
  left: number
  top: number
  bottom: number
}

/** Above the middle of the selection, or below it where there is no room, within the window. */
function placeOverSelection(
  start: Edge,
  end: Edge,
  bar: { width: number; height: number },
): { left: number; top: number } {
  const middle = (start.left + end.left) / 2 - bar.width / 2
  const last = window.innerWidth - bar.width - MARGIN
  const above = start.top - bar.height - GAP
  return {
    left: Math.max(MARGIN, Math.min(middle, last)),
    top: above < MARGIN ? end.bottom + GAP : above,
  }
}
