import { z } from 'zod'
import { positiveNumber, wholeNumber } from './schemas.ts'

/** The last item that somebody has, and where it stood. */
interface Bookmark {
  id: string
  place: string
}

const writeCursor = ({ id, place }: Bookmark) => Buffer.from(`${id} ${place}`).toString('base64url')

/** Where a list goes on. Callers hand back what the last page gave them; anything else is refused. */
export const cursor = z.string().transform((text, context): Bookmark => {
  const [, id = '', place = ''] =
    /^(\S+) (.+)$/.exec(Buffer.from(text, 'base64url').toString()) ?? []
  if (writeCursor({ id, place }) !== text) context.addIssue('This cursor is not from here')
  return { id, place }
})

interface Order<Item> {
  by(item: Item): string
  newestFirst?: boolean
}

/** One page of a list. Its cursor stays good when items come, change or go between two pages. */
export function pageOf<Item extends { id: string }>(
  items: readonly Item[],
  { by, newestFirst = false }: Order<Item>,
  { limit, cursor }: { limit: number; cursor?: Bookmark },
): { items: Item[]; next_cursor: string | null } {
  const compare = (one: string, other: string) =>
    (one < other ? -1 : Number(one > other)) * (newestFirst ? -1 : 1)
  const sorted = items.toSorted((one, other) => compare(by(one), by(other)))

  function rest({ id, place }: Bookmark): Item[] {
    const known = sorted.findIndex((item) => item.id === id && by(item) === place)
    return known >= 0
      ? sorted.slice(known + 1)
      : sorted.filter((item) => compare(by(item), place) > 0)
  }
  const ahead = cursor ? rest(cursor) : sorted
  const page = ahead.slice(0, limit)
  const last = page.at(-1)
  const next_cursor =
    last && ahead.length > limit ? writeCursor({ id: last.id, place: by(last) }) : null
  return { items: page, next_cursor }
}

/** The query of a list that is read by position. */
export const positions = z.strictObject({ limit: positiveNumber, offset: wholeNumber })

export function pageAt<Item>(
  items: readonly Item[],
  { limit, offset }: z.output<typeof positions>,
): { items: Item[]; has_more: boolean; next_offset: number | null } {
  const end = offset + limit
  const has_more = end < items.length
  return { items: items.slice(offset, end), has_more, next_offset: has_more ? end : null }
}
