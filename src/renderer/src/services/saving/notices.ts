import type { Session } from '@shared/session'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { Notice } from '@renderer/kit/settings/SettingsNotice'
import { toast, type ToastStore } from '@renderer/kit/toasts/toastStore'

/** Says how it went: in the section as long as somebody looks at it, else in a toast. */
export interface Notices {
  readonly store: ReadableStore<{ notice: Notice | null }>
  /** The subject stands before an error that is read elsewhere. */
  tell(notice: Notice | null, subject?: string): void
  /** For dialogs, which say themselves what went wrong. */
  tellSuccess(notice: Notice | null): void
  /** Somebody looks at the section, until the returned function is called. */
  attend(): () => void
}

/** Whoever has signed out hears no more. */
export function createNotices(
  session: Pick<Session, 'signal'>,
  toasts: Pick<ToastStore, 'success' | 'error'> = toast,
): Notices {
  const store = createStore<{ notice: Notice | null }>()(() => ({ notice: null }))
  let isAttended = false

  function tell(notice: Notice | null, subject?: string) {
    if (session.signal.aborted) return
    if (isAttended) store.setState({ notice })
    else if (notice?.kind === 'success') toasts.success(notice.message)
    else if (notice?.kind === 'error')
      toasts.error([subject, notice.message].filter(Boolean).join(': '))
  }
  return {
    store,
    tell,
    tellSuccess: (notice) => notice?.kind !== 'error' && tell(notice),
    attend() {
      isAttended = true
      return () => {
        isAttended = false
        store.setState({ notice: null })
      }
    },
  }
}
