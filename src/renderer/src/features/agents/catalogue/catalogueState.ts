import { withTimeLimit } from '@shared/async/timeLimit'
import { createStore, type StoreApi } from 'zustand/vanilla'
import { toast } from '@renderer/kit/toasts/toastStore'
import { isConflict, isNotFound, isOutcomeUnknown } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import {
  CHANGE_LIMIT_MS,
  wordDeploymentFailure,
} from '@renderer/services/saving/useDeploymentSaving'

export interface CatalogueState {
  /** Some change is on its way. */
  readonly isSaving: boolean
  readonly error: string
  readonly notice: string
  /** Agents that are being switched, archived, restored or deleted. */
  readonly changing: ReadonlySet<string>
  /** Drafts that could not be committed, by agent: each as it was then. */
  readonly failedDrafts: ReadonlyMap<string, string>
  /** All drafts are being committed together. */
  readonly isCommittingAll: boolean
}

interface ChangeWording {
  /** What people read when somebody else was first. */
  conflict?: string
  /** For what else the deployment says; undefined leaves it to the usual words. */
  failure?: (failure: unknown) => string | undefined
}

export interface CatalogueChanges {
  readonly store: StoreApi<CatalogueState>
  /** Makes one change. Null when there is no answer: then the state says why. */
  attempt<Answer>(act: () => Promise<Answer>, wording?: ChangeWording): Promise<Answer | null>
  /** The same for whoever words the outcome themselves. */
  whileSaving<Result>(act: () => Promise<Result>): Promise<Result>
  /** On the page, or in a toast for people who have left it. */
  tell(line: { notice: string } | { error: string }): void
  /** People have turned to something else. */
  clearOutcome(): void
  setShown(isShown: boolean): void
}

/** Whether the agents are no longer, or perhaps no longer, as they are shown. */
const isOutdated = (failure: unknown) =>
  isConflict(failure) || isNotFound(failure) || isOutcomeUnknown(failure)

/** `refresh` reads the agents again, so that the next attempt goes out with what the deployment has now. */
export function createCatalogueChanges(
  { clock, session }: Pick<Connection, 'clock' | 'session'>,
  refresh: () => Promise<void>,
): CatalogueChanges {
  const store = createStore<CatalogueState>()(() => ({
    isSaving: false,
    error: '',
    notice: '',
    changing: new Set(),
    failedDrafts: new Map(),
    isCommittingAll: false,
  }))
  let isShown = false
  let count = 0

  function tell(line: { notice: string } | { error: string }) {
    store.setState({ notice: '', error: '', ...line })
    if (isShown) return
    if ('error' in line) toast.error(line.error)
    else toast.success(line.notice)
  }

  async function whileSaving<Result>(act: () => Promise<Result>): Promise<Result> {
    count += 1
    store.setState({ isSaving: true, error: '', notice: '' })
    try {
      return await act()
    } finally {
      count -= 1
      store.setState({ isSaving: count > 0 })
    }
  }

  return {
    store,
    tell,
    whileSaving,
    clearOutcome: () => store.setState({ notice: '', error: '' }),
    setShown(shown) {
      isShown = shown
    },
    attempt: (act, { conflict, failure: word } = {}) =>
      whileSaving(async () => {
        try {
          return await withTimeLimit(clock, CHANGE_LIMIT_MS, act, session.signal)
        } catch (failure) {
          if (session.signal.aborted) return null
          if (isOutdated(failure)) await refresh()
          const error = word?.(failure) ?? (isConflict(failure) ? conflict : undefined)
          tell({ error: error ?? wordDeploymentFailure(failure) })
          return null
        }
      }),
  }
}
