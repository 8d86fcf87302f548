import type { Extensions } from '@tiptap/core'
import { Code } from '@tiptap/extension-code'
import { OrderedList, TaskItem, TaskList } from '@tiptap/extension-list'
import { TableRow } from '@tiptap/extension-table'
import { TextKit } from './markSigns'
import { BlockImage } from './nodes/BlockImage'
import { HtmlBlock } from './nodes/HtmlBlock'
import { SourceBlock, SourceInline } from './nodes/sourceNodes'
import { DocumentTable, MessageTable, TableBodyCell, TableHeaderCell } from './tables/tableNodes'
import { TypedTasks } from './typedTasks'

/** The signs of a list stand where its language begins a line. */
const LIST = { HTMLAttributes: { dir: 'auto' } }

const schemaExtensions = (isDocument: boolean): Extensions => [
  TextKit.configure({
    code: false,
    bulletList: LIST,
    orderedList: false,
    // Markdown has no sign for it: documents do without.
    ...(isDocument && { underline: false }),
    // Typing goes on inside a link; what an address is, `LinkAddresses` knows.
    link: { openOnClick: false, autolink: true, shouldAutoLink: () => false },
    dropcursor: { width: 6, color: 'rgba(120, 128, 138, 0.45)' },
  }),
  // Its own way to paste lists would also make one of plain text.
  OrderedList.extend({ addProseMirrorPlugins: () => [] }).configure(LIST),
  // Code may be a link, or stand within bold text.
  Code.extend({ excludes: '' }),
  BlockImage,
  isDocument ? DocumentTable : MessageTable,
  TableRow,
  TableHeaderCell,
  TableBodyCell,
  TaskList.configure(LIST),
  TaskItem.configure({ nested: true }),
  TypedTasks,
  HtmlBlock,
  SourceBlock,
  SourceInline,
]

/** All that can stand in a document; the other extensions only help to edit it. */
export const SCHEMA_EXTENSIONS = schemaExtensions(true)

/** Other rich text has underlined words, too, written as `<u>`, but no columns with widths of their own. */
export const TEXT_FIELD_SCHEMA_EXTENSIONS = schemaExtensions(false)
