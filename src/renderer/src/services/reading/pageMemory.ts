import { isFinalFailure } from './readUntilAnswered'

/** Those that nobody has come back to for longest go first. */
const MOST = 40

/**
 * What the pages of a session showed last, so that whoever comes back sees it at once. It is all forgotten as soon as
 * anything has changed: nobody ever reads what they have just changed as it was before.
 */
export interface PageMemory {
  /** Returns what was kept under a name, which always stands for the same kind of data. */
  recall<Data>(name: string): Data | undefined
  /** Rises with every change: an answer is only kept if there was none since its read began. */
  revision(): number
  keep(name: string, data: unknown, revision: number): void
  /** Forgets everything, or what was kept under one name. */
  forget(name?: string): void
}

/** The one page of which the events tell whenever a person has read something, which changes no other page. */
export const INBOX = 'inbox'

export function createPageMemory(): PageMemory {
  const kept = new Map<string, unknown>()
  let revision = 0
  return {
    recall: <Data>(name: string) => kept.get(name) as Data | undefined,
    revision: () => revision,
    keep(name, data, since) {
      if (since !== revision) return
      kept.delete(name)
      kept.set(name, data)
      const [oldest] = kept.keys()
      if (kept.size > MOST && oldest !== undefined) kept.delete(oldest)
    },
    forget(name) {
      if (name !== undefined) return void kept.delete(name)
      revision += 1
      kept.clear()
    },
  }
}

/** What a list or a panel begins with, if it was there before. */
export function recallFor<Data>(memory: PageMemory | undefined, name: string | undefined) {
  const data = name ? memory?.recall<Data>(name) : undefined
  let isUnconfirmed = data !== undefined
  return {
    data,
    /** Nobody knows yet whether it still holds. */
    isUnconfirmed: () => isUnconfirmed,
    confirm: () => void (isUnconfirmed = false),
    /** Whether it has to go: the person may no longer see what they saw before. */
    isWithdrawnBy(failure: unknown): boolean {
      if (!isUnconfirmed || !isFinalFailure(failure)) return false
      isUnconfirmed = false
      memory?.forget()
      return true
    },
  }
}
