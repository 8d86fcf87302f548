/** What the program asked of the machine, in order: `['links.open', 'https://…']`. */
type Call = [name: string, ...args: unknown[]]

export interface CallLog {
  readonly calls: Call[]
  record(name: string, ...args: unknown[]): void
  /** The arguments of every call with this name. */
  of(name: string): unknown[][]
}

export function createCallLog(): CallLog {
  const calls: Call[] = []
  return {
    calls,
    record: (name, ...args) => void calls.push([name, ...args]),
    of: (name) => calls.filter(([known]) => known === name).map(([, ...args]) => args),
  }
}
