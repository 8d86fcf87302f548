import type { Check } from '@shared/json/checks'
import { parseJson } from '@shared/json/records'
import type { Connection } from './connection'

/** What could not be stored yet, with the drafts of its person: it outlasts the window, but no log-out. */
export interface KeptValues<Value> {
  read(id: string): Promise<Value | null>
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
  return {
    async read(id) {
      const kept = await drafts.read(owner).catch(() => ({}))
      const value = parseJson(new Map(Object.entries(kept)).get(keyOf(id)) ?? '')
      return isValue(value) ? value : null
    },
    keep(id, value) {
      const change = { chat: keyOf(id), text: value ? JSON.stringify(value) : '' }
      drafts
        .write({ ...owner, ...change })
        .catch((failure: unknown) => console.warn('Unable to keep an unsaved text.', failure))
    },
  }
}
