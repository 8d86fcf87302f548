interface Page {
  next_cursor: string | null
}

/** Reads a list anew from its beginning, as many pages of it as were open. */
export async function readPages<AnyPage extends Page>(
  count: number,
  read: (before: string | null) => Promise<AnyPage>,
): Promise<AnyPage[]> {
  const pages = [await read(null)]
  for (let last = pages[0]; last?.next_cursor && pages.length < count; last = pages.at(-1)) {
    pages.push(await read(last.next_cursor))
  }
  return pages
}

/** What moved on while the pages were read is there once. */
export const onceEach = <Row>(rows: readonly Row[], idOf: (row: Row) => string): Row[] => [
  ...new Map(rows.map((row) => [idOf(row), row])).values(),
]
