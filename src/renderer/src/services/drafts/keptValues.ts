import type { Check } from '@shared/json/checks'
import { parseJson } from '@shared/json/records'
import { firstPaint } from '@renderer/kit/lib/firstScreen'
import { CLIENT_ID } from '../loomwell/clientId'
import type { Connection } from '../session/connection'
import { announcePage, openPages } from './openPages'

/**
 * What could not be stored yet, with the drafts of its person: it outlasts the window, but no log-out. Each
 * window keeps its own.
 */
export interface KeptValues<Value> {
  /** What this window has kept and what was left by those that are gone, the oldest first. */
  read(id: string): Promise<Value[]>
  /** Takes the place of all that was read. Null when nothing is left. */
  keep(id: string, value: Value | null): void
  /** Whatever was kept by others than this record: before it, or by another window. */
  readOthers(): Promise<Value[]>
  /** What nobody has read again since the window that kept it has gone. */
  readLeft(): Promise<Value[]>
}

export function keptValuesOf<Value>(
  { session, drafts }: Pick<Connection, 'session' | 'drafts'>,
  kind: string,
  isValue: Check<Value>,
): KeptValues<Value> {
  const { instanceId, apiBase, userId } = session
  const owner = { instanceId: instanceId ?? apiBase, userId }
  const keyOf = (id: string, page: string) => `${kind}:${id}:${page}`
  const keysRead = new Map<string, string[]>()
  const ownKeys = new Set<string>()
  announcePage()

  function write(key: string, value: Value | null) {
    drafts
      .write({ ...owner, chat: key, text: value ? JSON.stringify(value) : '' })
      .catch((failure: unknown) => console.warn('Unable to keep an unsaved text.', failure))
  }

  async function readAll(): Promise<Record<string, string>> {
    await firstPaint()
    return drafts.read(owner).catch(() => ({}))
  }
  const ofOthers = async () =>
    Object.entries(await readAll()).filter(
      ([key]) => key.startsWith(`${kind}:`) && !ownKeys.has(key),
    )
  const valuesIn = (texts: string[]) => texts.map(parseJson).filter(isValue)

  return {
    async read(id) {
      const [kept, pages] = await Promise.all([readAll(), openPages()])
      const others = new Set([...pages].filter((page) => page !== CLIENT_ID))
      const beginning = keyOf(id, '')
      const left = Object.entries(kept).filter(
        ([key]) => key.startsWith(beginning) && !others.has(key.slice(beginning.length)),
      )
      keysRead.set(
        id,
        left.map(([key]) => key),
      )
      return valuesIn(left.map(([, text]) => text))
    },
    keep(id, value) {
      const own = keyOf(id, CLIENT_ID)
      ownKeys.add(own)
      write(own, value)
      for (const key of keysRead.get(id) ?? []) if (key !== own) write(key, null)
      keysRead.delete(id)
    },
    readOthers: async () => valuesIn((await ofOthers()).map(([, text]) => text)),
    async readLeft() {
      const [others, pages] = await Promise.all([ofOthers(), openPages()])
      const left = others.filter(([key]) => {
        const page = key.slice(key.lastIndexOf(':') + 1)
        return page === CLIENT_ID || !pages.has(page)
      })
      return valuesIn(left.map(([, text]) => text))
    },
  }
}
