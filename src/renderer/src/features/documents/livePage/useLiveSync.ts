import { recordOf } from '@shared/json/records'
import { useState } from 'react'
import { useSaving } from '@renderer/kit/lib/useSaving'
import {
  createDocumentClient,
  type LoomwellDocument,
} from '@renderer/services/loomwell/knowledge/documentClient'
import { failureMessage } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import type { SaveSession } from '../saving/saveSessionTypes'

/** Whether settled changes of a page are stored by themselves, for everybody who has it open. */
export function useLiveSync(
  { transport, events }: Connection,
  { metadata }: LoomwellDocument,
  session: SaveSession,
) {
  const known = recordOf(metadata)
  /** What the person has chosen, until the deployment has taken it. */
  const [wanted, setWanted] = useState<boolean | null>(null)
  const { save, error, setError } = useSaving({
    failure: (cause) => failureMessage(cause, 'Sync toggle failed.'),
  })
  const isLive = wanted ?? Boolean(known.live_sync)

  async function toggle() {
    if (wanted !== null) return
    const enabled = !isLive
    setWanted(enabled)
    await save(async () => {
      const { path } = session.store.getState()
      await createDocumentClient(transport).setLiveSync(path, enabled)
      const { stored } = session.store.getState()
      events.dispatchDocumentStored({ ...stored, path, metadata: { ...known, live_sync: enabled } })
    })
    setWanted(null)
  }
  return { isLive, toggle: () => void toggle(), error, dismissError: () => setError('') }
}
