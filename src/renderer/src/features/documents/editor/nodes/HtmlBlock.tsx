import { mergeAttributes, Node } from '@tiptap/core'
import { type NodeViewProps, NodeViewWrapper, ReactNodeViewRenderer } from '@tiptap/react'
import { use, type MouseEvent } from 'react'
import { MarkdownMessage, sanitizeAuthorHtml } from '@renderer/features/markdown'
import { EditedDocument } from '../editedDocument'

/** HTML of the author's: shown without what could do harm, written back letter for letter. */
export const HtmlBlock = Node.create({
  name: 'htmlBlock',
  group: 'block',
  atom: true,
  selectable: true,
  draggable: true,
  priority: 60,
  addAttributes: () => ({
    html: {
      default: '',
      parseHTML: (element) => element.getAttribute('data-html') ?? '',
      renderHTML: ({ html }) => ({ 'data-html': html }),
    },
  }),
  // Only a block of this editor: a pasted page is full of `div`s, whose text should stay text.
  parseHTML: () => [{ tag: 'div[data-html-block][data-html]' }],
  renderHTML({ node, HTMLAttributes }) {
    const parsed = new DOMParser().parseFromString(sanitizeAuthorHtml(node.attrs.html), 'text/html')
    const block = document.createElement('div')
    const attributes = mergeAttributes(HTMLAttributes, { 'data-html-block': 'true' })
    for (const [name, value] of Object.entries(attributes)) block.setAttribute(name, String(value))
    block.append(...parsed.body.childNodes)
    return block
  },
  addNodeView: () => ReactNodeViewRenderer(HtmlBlockView),
})

/** A click selects the block; it follows no link. */
const selectOnly = (event: MouseEvent) => {
  if (event.target instanceof Element && event.target.closest('a')) event.preventDefault()
}

function HtmlBlockView({ node }: NodeViewProps) {
  const { path, companyWide } = use(EditedDocument)
  return (
    <NodeViewWrapper
      className="markdown-doc-html-block"
      data-html-block="true"
      onClickCapture={selectOnly}
    >
      <MarkdownMessage
        text={String(node.attrs.html)}
        preserveSourceText
        documentPath={path}
        companyWide={companyWide}
      />
    </NodeViewWrapper>
  )
}
