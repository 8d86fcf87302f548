import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import {
  ChevronDown,
  Link,
  List,
  ListOrdered,
  type LucideIcon,
  Redo2,
  Quote,
  Type,
  Undo2,
} from 'lucide-react'
import { useState } from 'react'
import { Toolbar } from '@renderer/kit/controls/Toolbar'
import { TableControls } from '../tables/TableControls'
import { TablePicker } from '../tables/TablePicker'
import { LinkForm } from './LinkForm'
import { MARK_BUTTONS } from './markButtons'
import { ToolButton } from './ToolButton'
import './EditorToolbar.css'

const LEVELS = [1, 2, 3, 4, 5, 6] as const

interface BlockButton {
  name: 'bulletList' | 'orderedList' | 'blockquote'
  label: string
  icon: LucideIcon
  toggle: (editor: Editor) => void
}

const BLOCK_BUTTONS: readonly BlockButton[] = [
  {
    name: 'bulletList',
    label: 'Bullet list',
    icon: List,
    toggle: (editor) => editor.chain().focus().toggleBulletList().run(),
  },
  {
    name: 'orderedList',
    label: 'Numbered list',
    icon: ListOrdered,
    toggle: (editor) => editor.chain().focus().toggleOrderedList().run(),
  },
  {
    name: 'blockquote',
    label: 'Quote',
    icon: Quote,
    toggle: (editor) => editor.chain().focus().toggleBlockquote().run(),
  },
]

const toolbarState = (editor: Editor) => ({
  bold: editor.isActive('bold'),
  italic: editor.isActive('italic'),
  strike: editor.isActive('strike'),
  code: editor.isActive('code'),
  link: editor.isActive('link'),
  bulletList: editor.isActive('bulletList'),
  orderedList: editor.isActive('orderedList'),
  blockquote: editor.isActive('blockquote'),
  heading: LEVELS.find((level) => editor.isActive('heading', { level })),
  canUndo: editor.can().undo(),
  canRedo: editor.can().redo(),
  canInsertTable: editor.can().insertTable({ rows: 3, cols: 3, withHeaderRow: true }),
})

/** The formatting of a document, above its text. */
export function EditorToolbar({ editor }: { editor: Editor }) {
  const state = useEditorState({ editor, selector: () => toolbarState(editor) })
  const [isLinkOpen, setIsLinkOpen] = useState(false)

  function setStyle(value: string) {
    const level = LEVELS.find((each) => String(each) === value)
    const chain = editor.chain().focus()
    if (level) chain.setHeading({ level }).run()
    else chain.setParagraph().run()
  }

  return (
    <div className="editor-toolbar" data-editor-toolbar="">
      <Toolbar className="editor-toolbar-tools" role="group" label="Document formatting">
        <span className="editor-style">
          <Type />
          <select
            aria-label="Text style"
            value={state.heading ?? 'paragraph'}
            onChange={({ target }) => setStyle(target.value)}
          >
            <option value="paragraph">Normal text</option>
            {LEVELS.map((level) => (
              <option key={level} value={level}>{`Heading ${level}`}</option>
            ))}
          </select>
          <ChevronDown />
        </span>
        {MARK_BUTTONS.map(({ mark, label, icon: Icon, toggle }) => (
          <ToolButton key={mark} label={label} isOn={state[mark]} onClick={() => toggle(editor)}>
            <Icon />
          </ToolButton>
        ))}
        <ToolButton label="Link" isOn={state.link} onClick={() => setIsLinkOpen(!isLinkOpen)}>
          <Link />
        </ToolButton>
        {BLOCK_BUTTONS.map(({ name, label, icon: Icon, toggle }) => (
          <ToolButton key={name} label={label} isOn={state[name]} onClick={() => toggle(editor)}>
            <Icon />
          </ToolButton>
        ))}
        <hr aria-orientation="vertical" />
        <TablePicker editor={editor} canInsert={state.canInsertTable} />
        <ToolButton
          label="Undo"
          disabled={!state.canUndo && 'Nothing has been changed yet.'}
          onClick={() => editor.chain().focus().undo().run()}
        >
          <Undo2 />
        </ToolButton>
        <ToolButton
          label="Redo"
          disabled={!state.canRedo && 'Nothing has been undone.'}
          onClick={() => editor.chain().focus().redo().run()}
        >
          <Redo2 />
        </ToolButton>
      </Toolbar>
      {isLinkOpen && (
        <LinkForm editor={editor} hasLink={state.link} onClose={() => setIsLinkOpen(false)} />
      )}
      <TableControls editor={editor} />
    </div>
  )
}
