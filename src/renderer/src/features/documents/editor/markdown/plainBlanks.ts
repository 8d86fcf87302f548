import { Fragment, type Mark, type Node } from '@tiptap/pm/model'

const isCode = ({ marks }: Node) => marks.some(({ type }) => type.name === 'code')

/** Whether a node has neither words nor anything else to see. */
export const isBlank = (node: Node): boolean =>
  node.isText ? !isCode(node) && !node.text?.trim() : node.type.name === 'hardBreak'

/** Whether Markdown cannot hold a paragraph: it is empty, or has nothing but blanks. */
export const isUnwritten = ({ type, children }: Node): boolean =>
  type.name === 'paragraph' && children.every((child) => child.isText && isBlank(child))

/** A text and the blanks at its ends. */
function apart(node: Node): Node[] {
  const { text = '' } = node
  const start = text.length - text.trimStart().length
  const end = text.trimEnd().length
  if (!node.isText || isCode(node) || start >= end) return [node]
  return [
    ...(start > 0 ? [node.cut(0, start)] : []),
    node.cut(start, end),
    ...(end < text.length ? [node.cut(end)] : []),
  ]
}

/**
 * The words of a line as Markdown can hold them: what stands between two words has only the marks that both
 * have. In `**one **two` nothing is bold.
 */
export function withPlainBlanks(words: readonly Node[]): readonly Node[] {
  if (words.every(({ marks }) => marks.length === 0)) return words
  const pieces = words.flatMap(apart)
  let before: Node | undefined
  const plain = pieces.map((piece, at) => {
    if (!isBlank(piece)) return (before = piece)
    const around = [before, pieces.slice(at).find((next) => !isBlank(next))]
    const isShared = (mark: Mark) => around.every((word) => word && mark.isInSet(word.marks))
    return piece.mark(piece.marks.filter((mark) => mark.type.name !== 'code' && isShared(mark)))
  })
  return Fragment.fromArray(plain).content
}
