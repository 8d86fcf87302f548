import { Table, TableCell, TableHeader } from '@tiptap/extension-table'
import { DocumentTableView } from './DocumentTableView'
import { renderColumnWidths } from './columnWidths'

export const DocumentTable = Table.configure({
  resizable: true,
  View: DocumentTableView,
  cellMinWidth: 80,
  lastColumnResizable: false,
})

const withColumnWidths = {
  addAttributes(this: { parent?: () => Record<string, object> }) {
    const attributes = this.parent?.() ?? {}
    const colwidth = { ...attributes['colwidth'], renderHTML: renderColumnWidths }
    return { ...attributes, colwidth }
  },
}

export const TableHeaderCell = TableHeader.extend(withColumnWidths)
export const TableBodyCell = TableCell.extend(withColumnWidths)
