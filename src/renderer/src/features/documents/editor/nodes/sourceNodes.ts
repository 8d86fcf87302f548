import { Node } from '@tiptap/core'

/** Something that the editor has no node for: shown as its text, moved and deleted as a whole, never rewritten. */
const sourceNode = (name: string, tag: 'div' | 'span') =>
  Node.create({
    name,
    group: tag === 'span' ? 'inline' : 'block',
    inline: tag === 'span',
    atom: true,
    selectable: true,
    draggable: tag === 'div',
    addAttributes: () => ({
      source: {
        default: '',
        parseHTML: (element) => element.getAttribute('data-source') ?? '',
        renderHTML: ({ source }) => ({ 'data-source': source }),
      },
    }),
    parseHTML: () => [{ tag: `${tag}[data-source]` }],
    renderHTML: ({ node, HTMLAttributes }) => [
      tag,
      { ...HTMLAttributes, class: `markdown-doc-source markdown-doc-source--${tag}` },
      String(node.attrs.source).trim(),
    ],
  })

/** A comment, a lone HTML tag, or the definition of a link or footnote. */
export const SourceBlock = sourceNode('sourceBlock', 'div')

/** HTML, an image or a footnote's number within a line. */
export const SourceInline = sourceNode('sourceInline', 'span')
