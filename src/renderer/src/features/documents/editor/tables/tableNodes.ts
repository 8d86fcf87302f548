import { Table, TableCell, TableHeader, TableView } from '@tiptap/extension-table'
import { DocumentTableView } from './DocumentTableView'
import { renderColumnWidths } from './columnWidths'
import './tables.css'

/** Its author wrote it as HTML, which may say more than Markdown can. */
const isHtml = { default: false, rendered: false }
const WrittenTable = Table.extend({ addAttributes: () => ({ isHtml }) })

export const DocumentTable = WrittenTable.configure({
  resizable: true,
  View: DocumentTableView,
  cellMinWidth: 80,
  lastColumnResizable: false,
})

class MessageTableView extends TableView {
  constructor(...args: ConstructorParameters<typeof TableView>) {
    super(...args)
    this.dom.className = 'message-table-wrap'
  }
}

/** Looks as in a message; its columns have no widths of their own. */
export const MessageTable = WrittenTable.configure({ View: MessageTableView, cellMinWidth: 0 })

const withColumnWidths = {
  addAttributes(this: { parent?: () => Record<string, object> }) {
    const attributes = this.parent?.() ?? {}
    const colwidth = { ...attributes['colwidth'], renderHTML: renderColumnWidths }
    return { ...attributes, colwidth }
  },
}

export const TableHeaderCell = TableHeader.extend(withColumnWidths)
export const TableBodyCell = TableCell.extend(withColumnWidths)
