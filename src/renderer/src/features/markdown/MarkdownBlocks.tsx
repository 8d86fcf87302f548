/*
 * Turns the grouped blocks of a growing text into React elements and redraws only parts whose
 * source or definitions have changed. Groups go to `Items`, which hands each item to `BlockView`
 * or, where several blocks share HTML, to `SharedBlocks`; lists and tables can be split further
 * into memoized parts. Footnotes are drawn from the blocks that mention them, and their order
 * reaches the calls through context. Keys are positions, so a block that moved would lose its
 * element.
 */
import type { Element, Root } from 'hast'
import { createContext, Fragment, memo, useContext, useMemo, type ComponentProps } from 'react'
import { partsOf, splitNestedList } from './blockParts'
import { type Definitions, definesTheSame } from './definitions'
import { BulletList, OrderedList, Table, toElements } from './elements'
import { drawFootnotes } from './footnotes'
import { addToGroups, GROUP_SIZE, type Block, type Growing, type Item } from './growing'
import { blockAt, drawBlock, drawShared } from './htmlTree'
import { FootnoteOrder, IsOpenBlock } from './surface'

interface Common {
  definitions: Definitions
  chatBlocks: boolean
}

/**
 * The callers compare the sources first. An unchanged source asks for the same names, so those of
 * the earlier drawing are enough to compare the definitions by.
 */
const isSameCommon = (asked: Set<string>, before: Common, now: Common): boolean =>
  before.chatBlocks === now.chatBlocks && definesTheSame(asked, before.definitions, now.definitions)

/**
 * One shared array keeps the context value the same from render to render while there are no
 * footnotes.
 */
const NO_ORDER: readonly string[] = []

interface MarkdownBlocksProps {
  text: Growing
  /** Whether nothing follows the text any more. */
  isWhole?: boolean
  chatBlocks: boolean
}

/** Draws a text block by block. Blocks keep their key and their place when they settle, so nothing is drawn again. */
export function MarkdownBlocks({ text, isWhole = true, chatBlocks }: MarkdownBlocksProps) {
  const { groups, tail, definitions } = text
  const all = useMemo(() => (tail.length > 0 ? addToGroups(groups, tail) : groups), [groups, tail])
  // Joined to one string, so that the memo below compares by content: `all` is a new array
  // whenever the tail changes, but text without `[^` leaves this string as it was.
  const withNotes = Object.keys(definitions.notes).length > 0 ? sourcesWithNotes(all) : ''
  const footnotes = useMemo(
    () => (withNotes ? drawFootnotes(withNotes.split('\0'), { definitions, chatBlocks }) : null),
    [withNotes, definitions, chatBlocks],
  )
  const settledItems = groups.reduce((count, items) => count + items.length, 0)
  return (
    <FootnoteOrder value={footnotes?.order ?? NO_ORDER}>
      {all.map((items, at) => {
        // If GROUP_SIZE were 50, with 70 items settled, group 0 would get 50 and group 1 would get
        // 20. A group that begins after the settled items gets zero or less, which leaves all its
        // items open.
        const settled = isWhole ? GROUP_SIZE : Math.min(GROUP_SIZE, settledItems - at * GROUP_SIZE)
        const drawn = <Items {...{ items, settled, definitions, chatBlocks }} />
        // Most answers end within the first group, which needs no element of its own.
        return at === 0 ? (
          <Fragment key={at}>{drawn}</Fragment>
        ) : (
          <div key={at} className="message-part">
            {drawn}
          </div>
        )
      })}
      {footnotes && toElements(footnotes.section)}
    </FootnoteOrder>
  )
}

/** The blocks that call or tell a footnote. */
const sourcesWithNotes = (groups: Growing['groups']): string =>
  groups
    .flat()
    .flatMap((item) => ('blocks' in item ? item.blocks : item))
    .flatMap(({ source }) => (source.includes('[^') ? [source] : []))
    .join('\0')

interface ItemsProps extends Common {
  items: readonly Item[]
  /** How many of them can never change again. */
  settled: number
}

const Items = memo(function Items({ items, settled, ...common }: ItemsProps) {
  return items.map((item, at) => (
    <IsOpenBlock key={at} value={at >= settled}>
      {'blocks' in item ? (
        <SharedBlocks blocks={item.blocks} {...common} />
      ) : (
        <BlockView block={item} {...common} />
      )}
    </IsOpenBlock>
  ))
})

const SharedContext = createContext<({ blocks: readonly Block[] } & Common) | null>(null)

/** Blocks within HTML that began in one of them. */
function SharedBlocks({ blocks, definitions, chatBlocks }: { blocks: readonly Block[] } & Common) {
  // Self-contained blocks are left out because `Section` draws them. Each still leaves an empty
  // entry, so the string also changes when one is added behind others.
  const html = blocks.map((block) => (block.isSelfContained ? '' : block.source)).join('\0')
  const drawn = useMemo(
    () => toElements(drawShared(blocks, { definitions, chatBlocks }), { section: Section }),
    // The other blocks draw themselves in their places.
    // oxlint-disable-next-line react/exhaustive-deps
    [html, definitions, chatBlocks],
  )
  // React redraws the readers of a context when its value changes, even below an unchanged
  // `drawn`. That is how a changed self-contained block reaches its `Section`.
  return <SharedContext value={{ blocks, definitions, chatBlocks }}>{drawn}</SharedContext>
}

function Section({ node, ...rest }: ComponentProps<'section'> & { node?: Element }) {
  const shared = useContext(SharedContext)
  const at = blockAt(node)
  // A section that stands for no block is the text's own and stays a plain element.
  if (at === undefined || !shared) return <section {...rest} />
  const { blocks, ...common } = shared
  const block = blocks[at]
  return block && <BlockView block={block} {...common} />
}

/**
 * Draws a block in one piece unless `partsOf` can divide it into a table or list. The comparison
 * looks at the source, not the object, so a block object made anew with the same text isn't drawn
 * again.
 */
const BlockView = memo(
  function BlockView({ block, ...common }: { block: Pick<Block, 'source' | 'asked'> } & Common) {
    const { source, asked } = block
    const parts = partsOf(source)
    if (!parts) return toElements(drawBlock(source, { ...common, asked }))
    if (parts.kind === 'table') {
      return (
        <Table>
          <TableHead source={parts.head} asked={asked} {...common} />
          {parts.sources.length > 0 && (
            <tbody>
              {parts.sources.map((rows, at) => (
                <TableRows key={at} source={rows} asked={asked} {...common} />
              ))}
            </tbody>
          )}
        </Table>
      )
    }
    const className = parts.hasTasks ? 'contains-task-list' : undefined
    const items = parts.sources.map((each, at) => (
      <ListItems key={at} source={each} isLoose={parts.isLoose} asked={asked} {...common} />
    ))
    if (!parts.isOrdered) return <BulletList className={className}>{items}</BulletList>
    // HTML counts from 1 by default, so only another start needs the attribute.
    const { last, start } = parts
    return (
      <OrderedList className={className} start={start === 1 ? undefined : start} last={last}>
        {items}
      </OrderedList>
    )
  },
  (before, now) =>
    before.block.source === now.block.source && isSameCommon(before.block.asked, before, now),
)

interface PartProps extends Common {
  source: string
  asked: Set<string>
  isLoose?: boolean
}

const isSamePart = (before: PartProps, now: PartProps): boolean =>
  before.source === now.source &&
  before.isLoose === now.isLoose &&
  isSameCommon(before.asked, before, now)

const elementsOf = (tree: Root | Element | undefined): Element[] =>
  (tree?.children ?? []).filter((node) => node.type === 'element')

const root = (children: Root['children']): Root => ({ type: 'root', children })

/**
 * The source is drawn as a table of its own, of which only the first element, the head, is kept.
 */
const TableHead = memo(function TableHead({ source, ...drawing }: PartProps) {
  const [table] = elementsOf(drawBlock(source, drawing))
  return toElements(root(elementsOf(table).slice(0, 1)))
}, isSamePart)

/**
 * Each part is a table of its own as well. Its first element is dropped and only the rows within
 * the second are kept, so that they fit into the one shared body.
 */
const TableRows = memo(function TableRows({ source, ...drawing }: PartProps) {
  const [table] = elementsOf(drawBlock(source, drawing))
  return toElements(root(elementsOf(elementsOf(table)[1])))
}, isSamePart)

/**
 * An item with a nested list is drawn in two steps: its head becomes the `li`, and the list goes
 * back through `BlockView`, where it can be split and memoized in turn. A long nested list thus
 * isn't redrawn whole for each change at its end.
 */
const ListItems = memo(function ListItems({ source, ...drawing }: PartProps) {
  const nested = splitNestedList(source)
  const [list] = elementsOf(drawBlock(nested?.head ?? source, drawing))
  const items = elementsOf(list)
  const first = items[0]
  if (!nested || !first) return toElements(root(items))
  const { asked, definitions, chatBlocks } = drawing
  // The `li` is built by hand here, so the class names, an array in the tree, have to be carried
  // over.
  const className = first.properties['className']
  return (
    <li className={Array.isArray(className) ? className.join(' ') : undefined}>
      {toElements(root(first.children))}
      <BlockView
        block={{ source: nested.list, asked }}
        definitions={definitions}
        chatBlocks={chatBlocks}
      />
    </li>
  )
}, isSamePart)
