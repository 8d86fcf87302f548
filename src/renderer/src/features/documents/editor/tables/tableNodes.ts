import { Table, TableCell, TableHeader, TableView } from '@tiptap/extension-table'
import { DocumentTableView } from './DocumentTableView'
import { renderColumnWidths } from './columnWidths'
import './tables.css'

export const DocumentTable = Table.configure({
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
export const MessageTable = Table.configure({ View: MessageTableView, cellMinWidth: 0 })

const withColumnWidths = {
  addAttributes(this: { parent?: () => Record<string, object> }) {
    const attributes = this.parent?.() ?? {}
    const colwidth = { ...attributes['colwidth'], renderHTML: renderColumnWidths }
    return { ...attributes, colwidth }
  },
}

export const TableHeaderCell = TableHeader.extend(withColumnWidths)
export const TableBodyCell = TableCell.extend(withColumnWidths)
