import { useState } from 'react'
import { sleep } from '@shared/time/clock'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { useHasPassed } from '@renderer/kit/controls/useHasPassed'
import { SERVER_UNREACHABLE_MESSAGE } from '@renderer/services/loomwell/transport'
import { useResource } from '@renderer/services/reading/useResource'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { connectNow } from '@renderer/services/sockets/reconnectingSocket'

/**
 * A connection that comes back as quickly is no news. Many gateways end silent ones every minute, and the next one is
 * there after five seconds.
 */
const PATIENCE_MS = 8000
/** After that it may be the connection alone that nothing lets through. */
const BLOCKED_AFTER_MS = 20_000

const BLOCKED =
  'Agents can’t answer here for now: this network or the server lets no live connection through.'

interface UnreachableNoteProps {
  /** Something else says already that the connection is missing. */
  isToldElsewhere: boolean
}

/** Tells whoever is about to write that nobody would answer now. */
export function UnreachableNote({ isToldElsewhere }: UnreachableNoteProps) {
  const connection = useConnection()
  const [lostAt] = useState(Date.now)
  const isNews = useHasPassed(lostAt + PATIENCE_MS)
  const isLasting = useHasPassed(lostAt + BLOCKED_AFTER_MS)
  const { data, error } = useResource(
    isLasting && connection ? (signal) => findBlocked(connection, signal) : null,
  )
  const isBlocked = data === true && !error
  if (!connection || !(isBlocked || (isNews && !isToldElsewhere))) return null
  return (
    <ReadFailure
      text={isBlocked ? BLOCKED : SERVER_UNREACHABLE_MESSAGE}
      onRetry={() => connectNow(connection.session)}
    />
  )
}

/** A deployment that answers, and is still not connected a moment later. */
async function findBlocked({ session, transport, clock }: Connection, signal: AbortSignal) {
  await transport.fetchLoomwellJson('/health', { signal })
  connectNow(session)
  await sleep(clock, PATIENCE_MS, signal)
  return true
}
