interface Entry {
  readonly id: string
}

/** A new entry of a list that takes no keys, as long as nobody knows whether it has arrived. */
export interface SentEntry<Row extends Entry> {
  /** Call it before each attempt. */
  begin(content: unknown): Promise<void>
  /** Looks for what has come of the last attempt, if that was to add the same. */
  find(content: unknown, isIt: (row: Row) => boolean): Promise<Row | undefined>
  /** The next entry is another one. */
  forget(): void
}

export function createSentEntry<Row extends Entry>(
  readList: () => Promise<readonly Row[]>,
): SentEntry<Row> {
  let last: { sent: string; before: ReadonlySet<string> } | null = null
  return {
    async begin(content) {
      const sent = JSON.stringify(content)
      if (last?.sent === sent) return
      // An earlier attempt that has arrived must not be taken for what was corrected since.
      last = { sent, before: new Set((await readList()).map(({ id }) => id)) }
    },
    async find(content, isIt) {
      if (last?.sent !== JSON.stringify(content)) return undefined
      const { before } = last
      return (await readList()).find((row) => !before.has(row.id) && isIt(row))
    },
    forget() {
      last = null
    },
  }
}
