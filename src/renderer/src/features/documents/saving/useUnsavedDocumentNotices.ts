import { lastSegment } from '@shared/text/pathSegments'
import { useEffect, useEffectEvent } from 'react'
import { toast } from '@renderer/kit/toasts/toastStore'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import type { Connection } from '@renderer/services/session/connection'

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

    async function tell(connection: Connection) {
      // Nothing of the first screen saves documents, so this is loaded only now.
      const load = () => import('./saveSessions')
      const { saveSessionsOf } = await readUntilAnswered(load, life.signal, connection.clock)
      for (const path of await saveSessionsOf(connection).leftDocuments()) {
        if (life.signal.aborted || connection.session.signal.aborted) return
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
    const cancel = connection.clock.after(LOOK_DELAY_MS, () => {
      tell(connection).catch((failure: unknown) => {
        if (!life.signal.aborted) console.warn('Unable to look for unsaved documents.', failure)
      })
    })
    return () => {
      cancel()
      life.abort()
    }
  }, [connection])
}
