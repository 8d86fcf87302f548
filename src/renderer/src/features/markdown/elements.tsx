/*
 * Turns a hast tree into React elements by way of a table from tag names to components. A block of
 * code takes one of two ways: its `pre` inspects the tree node, which `passNode` hands over, and
 * becomes either a diagram or the block as it stands. The list and table wrappers are exported for
 * use without a tree, and an ordered list then needs its last number from the caller.
 */
import type { Element, Root } from 'hast'
import { toJsxRuntime, type Components } from 'hast-util-to-jsx-runtime'
import { Fragment, memo, type ComponentProps, type ReactElement } from 'react'
import { jsx, jsxs } from 'react/jsx-runtime'
import { codePieces } from './blockParts'
import { MermaidDiagram } from './diagrams/MermaidDiagram'
import { withImagesBelow } from './images/ImagesBelow'
import { MarkdownImage } from './images/MarkdownImage'
import { MarkdownLink } from './MarkdownLink'

/** Draws a heading without the attributes that an author gave it. */
const heading =
  (Level: 'h1' | 'h2' | 'h3' | 'h4' | 'h5' | 'h6') =>
  ({ children }: ComponentProps<'h1'>) => <Level>{children}</Level>

const CodePiece = memo(function CodePiece({ text }: { text: string }) {
  return <span className="code-part">{text}</span>
})

function Code({ className, children }: ComponentProps<'code'>) {
  // Only a single string can be cut; children of another shape are drawn as they came. Each piece
  // is memoised under its place, so when a long text grows at its end, pieces whose text stays the
  // same are not rendered again.
  const pieces = typeof children === 'string' && children.length > 2000 ? codePieces(children) : []
  return (
    <code className={className}>
      {pieces.length > 1 ? pieces.map((text, at) => <CodePiece key={at} text={text} />) : children}
    </code>
  )
}

/**
 * The check is against undefined because an empty diagram gives '', which still goes to the
 * diagram component.
 */
function Preformatted({ children, node }: ComponentProps<'pre'> & { node?: Element }) {
  const diagram = diagramIn(node)
  return diagram === undefined ? <pre>{children}</pre> : <MermaidDiagram source={diagram} />
}

/** The description in a block of code that is marked as a diagram. */
function diagramIn(node: Element | undefined): string | undefined {
  // The code has to be the only child of the block, otherwise the block stays plain.
  const [code, ...more] = node?.children ?? []
  if (code?.type !== 'element' || more.length > 0) return undefined
  const classes = code.properties['className']
  if (
    !Array.isArray(classes) ||
    !classes.some((name) => /^language-(mermaid|mmd)$/i.test(`${name}`))
  )
    return undefined
  const [text] = code.children
  return text?.type === 'text' ? text.value.replace(/\n$/, '') : ''
}

interface OrderedListProps extends ComponentProps<'ol'> {
  /** The number of its last item, for which it makes room. */
  last: number
}

/** Its signs stand where its text begins. */
export const BulletList = (list: ComponentProps<'ul'>) => <ul {...list} dir="auto" />

/**
 * Room is set only from three digits on: a last number of 99 leaves the style undefined, 100 sets
 * `--digits` to 3.
 */
export const OrderedList = ({ last, ...list }: OrderedListProps) => (
  <ol {...list} dir="auto" style={last < 100 ? undefined : { '--digits': String(last).length }} />
)

function AuthoredOrderedList({ node, ...list }: ComponentProps<'ol'> & { node?: Element }) {
  // Text nodes between the items, such as line breaks, must not count. A list that starts at 98
  // with five items ends at 98 + 5 - 1 = 102.
  const items = node?.children.filter((child) => child.type === 'element').length ?? 0
  return <OrderedList {...list} last={Number(list.start ?? 1) + items - 1} />
}

/** Its first column stands where its language begins a line. */
export const Table = ({ children }: ComponentProps<'table'>) => (
  <div className="message-table-wrap" dir="auto">
    <table>{children}</table>
  </div>
)

const components: Partial<Components> = {
  a: MarkdownLink,
  code: Code,
  h1: heading('h1'),
  h2: heading('h2'),
  h3: heading('h3'),
  h4: heading('h4'),
  h5: heading('h5'),
  h6: heading('h6'),
  img: MarkdownImage,
  li: withImagesBelow('li'),
  ol: AuthoredOrderedList,
  p: withImagesBelow('p'),
  pre: Preformatted,
  table: Table,
  td: withImagesBelow('td'),
  // `node` is taken out so that it does not end up as an attribute of the `ul`.
  ul: ({ node: _node, ...list }) => <BulletList {...list} />,
}

/** The tree as elements of the page; `more` draws further tags. */
export const toElements = (tree: Root, more: Partial<Components> = {}): ReactElement =>
  toJsxRuntime(tree, {
    Fragment,
    jsx,
    jsxs,
    components: { ...components, ...more },
    ignoreInvalidStyle: true,
    passNode: true,
  })
