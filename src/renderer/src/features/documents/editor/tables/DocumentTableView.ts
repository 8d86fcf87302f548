import { TableView } from '@tiptap/extension-table'
import type { Node } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'

export const TABLE_SCROLLER = 'markdown-doc-table-scroll'
export const TABLE_CONTROLS_SLOT = 'markdown-doc-table-controls-slot'

/** A table that scrolls by itself, with a place for its controls, which the editor leaves alone. */
export class DocumentTableView extends TableView {
  private readonly controls: HTMLElement

  constructor(
    node: Node,
    cellMinWidth: number,
    view: EditorView,
    attributes: Record<string, unknown> = {},
  ) {
    super(node, cellMinWidth, view, attributes)
    const scroller = document.createElement('div')
    scroller.className = TABLE_SCROLLER
    scroller.append(this.table)
    this.controls = document.createElement('div')
    this.controls.className = TABLE_CONTROLS_SLOT
    this.controls.contentEditable = 'false'
    this.dom.append(scroller, this.controls)
  }

  stopEvent({ target }: Event): boolean {
    return target instanceof globalThis.Node && this.controls.contains(target)
  }
}
