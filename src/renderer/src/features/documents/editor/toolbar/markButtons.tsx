import type { Editor } from '@tiptap/core'
import { Bold, Code, Italic, type LucideIcon, Strikethrough } from 'lucide-react'

export interface MarkButton {
  mark: 'bold' | 'italic' | 'strike' | 'code'
  label: string
  icon: LucideIcon
  toggle: (editor: Editor) => void
}

/** What both toolbars do to words. */
export const MARK_BUTTONS: readonly MarkButton[] = [
  {
    mark: 'bold',
    label: 'Bold',
    icon: Bold,
    toggle: (editor) => editor.chain().focus().toggleBold().run(),
  },
  {
    mark: 'italic',
    label: 'Italic',
    icon: Italic,
    toggle: (editor) => editor.chain().focus().toggleItalic().run(),
  },
  {
    mark: 'strike',
    label: 'Strikethrough',
    icon: Strikethrough,
    toggle: (editor) => editor.chain().focus().toggleStrike().run(),
  },
  {
    mark: 'code',
    label: 'Inline code',
    icon: Code,
    toggle: (editor) => editor.chain().focus().toggleCode().run(),
  },
]
