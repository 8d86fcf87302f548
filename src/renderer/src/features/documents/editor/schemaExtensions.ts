import type { Extensions } from '@tiptap/core'
import { Code } from '@tiptap/extension-code'
import { TaskItem, TaskList } from '@tiptap/extension-list'
import { TableRow } from '@tiptap/extension-table'
import { StarterKit, type StarterKitOptions } from '@tiptap/starter-kit'
import { BlockImage } from './nodes/BlockImage'
import { HtmlBlock } from './nodes/HtmlBlock'
import { SourceBlock, SourceInline } from './nodes/sourceNodes'
import { DocumentTable, TableBodyCell, TableHeaderCell } from './tables/tableNodes'

const schemaExtensions = (options: Partial<StarterKitOptions>): Extensions => [
  StarterKit.configure({
    ...options,
    code: false,
    link: { openOnClick: false, autolink: true },
    dropcursor: { width: 6, color: 'rgba(120, 128, 138, 0.45)' },
  }),
  // Code may be a link, or stand within bold text.
  Code.extend({ excludes: '' }),
  BlockImage,
  DocumentTable,
  TableRow,
  TableHeaderCell,
  TableBodyCell,
  TaskList,
  TaskItem.configure({ nested: true }),
  HtmlBlock,
  SourceBlock,
  SourceInline,
]

/** All that can stand in a document; the other extensions only help to edit it. */
export const SCHEMA_EXTENSIONS = schemaExtensions({ underline: false })

/** Other rich text can be underlined, too. Markdown has no sign for that: it is written as `<u>`. */
export const TEXT_FIELD_SCHEMA_EXTENSIONS = schemaExtensions({})
