import { useState } from 'react'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { useHasPassed } from '@renderer/kit/controls/useHasPassed'
import { SERVER_UNREACHABLE_MESSAGE } from '@renderer/services/loomwell/transport'
import { useConnection } from '@renderer/services/session/connection'
import { connectNow } from '@renderer/services/sockets/reconnectingSocket'

/** A connection that comes back as quickly is no news. */
const PATIENCE_MS = 3000

/** Tells whoever is about to write that nobody would answer now. */
export function UnreachableNote() {
  const connection = useConnection()
  const [lostAt] = useState(Date.now)
  const isNews = useHasPassed(lostAt + PATIENCE_MS)
  if (!isNews || !connection) return null
  return (
    <ReadFailure text={SERVER_UNREACHABLE_MESSAGE} onRetry={() => connectNow(connection.session)} />
  )
}
