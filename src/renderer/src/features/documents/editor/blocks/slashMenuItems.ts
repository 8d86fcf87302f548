import type { ChainedCommands, Editor, Range } from '@tiptap/core'
import {
  Code,
  Heading1,
  Heading2,
  Heading3,
  Lightbulb,
  List,
  ListChecks,
  ListOrdered,
  type LucideIcon,
  Minus,
  Pilcrow,
  Table,
  Quote,
} from 'lucide-react'

export interface SlashMenuItem {
  title: string
  subtitle: string
  icon: LucideIcon
  keywords: readonly string[]
  /** Puts the block in the place of what was typed. */
  command: (editor: Editor, range: Range) => void
}

const item = (
  title: string,
  subtitle: string,
  icon: LucideIcon,
  keywords: string,
  change: (chain: ChainedCommands) => ChainedCommands,
): SlashMenuItem => ({
  title,
  subtitle,
  icon,
  keywords: keywords.split(' '),
  command: (editor, range) => change(editor.chain().focus().deleteRange(range)).run(),
})

export const SLASH_MENU_ITEMS: readonly SlashMenuItem[] = [
  item('Text', 'Plain paragraph', Pilcrow, 'paragraph plain p', (chain) => chain.setParagraph()),
  item('Heading 1', 'Big section heading', Heading1, 'h1 title heading', (chain) =>
    chain.toggleHeading({ level: 1 }),
  ),
  item('Heading 2', 'Medium section heading', Heading2, 'h2 subtitle heading', (chain) =>
    chain.toggleHeading({ level: 2 }),
  ),
  item('Heading 3', 'Small section heading', Heading3, 'h3 heading', (chain) =>
    chain.toggleHeading({ level: 3 }),
  ),
  item('Bullet list', 'Unordered list', List, 'ul bullet unordered list', (chain) =>
    chain.toggleBulletList(),
  ),
  item('Numbered list', 'Ordered list', ListOrdered, 'ol numbered ordered list', (chain) =>
    chain.toggleOrderedList(),
  ),
  item('To-do list', 'Checkbox task list', ListChecks, 'todo task checkbox check', (chain) =>
    chain.toggleTaskList(),
  ),
  item('Quote', 'Blockquote', Quote, 'quote blockquote citation', (chain) =>
    chain.toggleBlockquote(),
  ),
  item('Callout', 'Highlighted note', Lightbulb, 'callout note tip highlight', (chain) =>
    chain.toggleBlockquote().insertContent('💡 '),
  ),
  item('Code block', 'Monospaced code', Code, 'code codeblock pre snippet', (chain) =>
    chain.toggleCodeBlock(),
  ),
  item('Divider', 'Horizontal rule', Minus, 'divider hr rule separator', (chain) =>
    chain.setHorizontalRule(),
  ),
  item('Table', '3×3 table', Table, 'table grid', (chain) =>
    chain.insertTable({ rows: 3, cols: 3, withHeaderRow: true }),
  ),
]

export function filterSlashMenuItems(
  query: string,
  items: readonly SlashMenuItem[] = SLASH_MENU_ITEMS,
): readonly SlashMenuItem[] {
  const wanted = query.trim().toLowerCase()
  if (!wanted) return items
  return items.filter(({ title, keywords }) =>
    [title, ...keywords].join(' ').toLowerCase().includes(wanted),
  )
}
