import type { Check } from '@shared/json/checks'
import { parseJson } from '@shared/json/records'
import type { Connection } from './connection'

/** What could not be stored yet, with the drafts of its person: it outlasts the window, but no log-out. */
export interface KeptValues<Value> {
  read(id: string): Promise<Value | null>
  /** All whose ids begin so, the oldest first. */
  list(beginning: string): Promise<[id: string, value: Value][]>
  /** Null when nothing is left of it. */
  keep(id: string, value: Value | null): void
}

export function keptValuesOf<Value>(
  { session, drafts }: Pick<Connection, 'session' | 'drafts'>,
  kind: string,
  isValue: Check<Value>,
): KeptValues<Value> {
  const { instanceId, apiBase, userId } = session
  const owner = { instanceId: instanceId ?? apiBase, userId }
  const keyOf = (id: string) => `${kind}:${id}`
  async function list(beginning: string): Promise<[string, Value][]> {
    const kept = await drafts.read(owner).catch(() => ({}))
    return Object.entries(kept)
      .filter(([key]) => key.startsWith(keyOf(beginning)))
      .flatMap(([key, text]) => {
        const value = parseJson(text)
        return isValue(value) ? [[key.slice(keyOf('').length), value]] : []
      })
  }
  return {
    list,
    read: async (id) => new Map(await list(id)).get(id) ?? null,
    keep(id, value) {
      const change = { chat: keyOf(id), text: value ? JSON.stringify(value) : '' }
      drafts
        .write({ ...owner, ...change })
        .catch((failure: unknown) => console.warn('Unable to keep an unsaved text.', failure))
    },
  }
}
