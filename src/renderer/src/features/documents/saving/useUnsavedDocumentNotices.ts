import { lastSegment } from '@shared/text/pathSegments'
import { useEffect, useEffectEvent } from 'react'
import { toast } from '@renderer/kit/toasts/toastStore'
import type { Connection } from '@renderer/services/session/connection'
import { saveSessionsOf } from './saveSessions'

/** Documents that open with the window have taken up what was left of them by then. */
const LOOK_DELAY_MS = 3000

/** Tells of the documents that somebody was writing when the program ended: their text waits until they open it. */
export function useUnsavedDocumentNotices(
  connection: Connection | null,
  openDocument: (path: string) => void,
): void {
  const open = useEffectEvent(openDocument)
  useEffect(() => {
    if (!connection) return
    const life = new AbortController()

    async function tell({ session }: Connection, paths: Promise<string[]>) {
      for (const path of await paths) {
        if (life.signal.aborted || session.signal.aborted) return
        const notice = toast.info(`“${lastSegment(path)}” has changes that are not saved.`, {
          duration: null,
          action: {
            label: 'Open',
            onClick() {
              toast.dismiss(notice)
              open(path)
            },
          },
        })
        life.signal.addEventListener('abort', () => toast.dismiss(notice))
      }
    }
    const cancel = connection.clock.after(
      LOOK_DELAY_MS,
      () => void tell(connection, saveSessionsOf(connection).leftDocuments()),
    )
    return () => {
      cancel()
      life.abort()
    }
  }, [connection])
}
