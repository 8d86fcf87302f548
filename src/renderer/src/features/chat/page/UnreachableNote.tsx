import { useState } from 'react'
import { isNetworkSignIn } from '@shared/loomwellProtocol'
import { sleep } from '@shared/time/clock'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { useHasPassed } from '@renderer/kit/controls/useHasPassed'
import {
  isDesktopRuntime,
  isRefusal,
  SERVER_UNREACHABLE_MESSAGE,
} from '@renderer/services/loomwell/transport'
import { useResource } from '@renderer/services/reading/useResource'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { connectNow } from '@renderer/services/sockets/reconnectingSocket'

/**
 * A connection that comes back as quickly is no news. Many gateways end silent ones every minute, and the next one is
 * there after five seconds.
 */
const PATIENCE_MS = 8000

const WORDS = {
  blocked:
    'Agents can’t answer here for now: this network or the server lets no live connection through.',
  'signed out': 'Your network wants you to sign in again.',
}

interface UnreachableNoteProps {
  /** Something else says already that the connection is missing. */
  isToldElsewhere: boolean
}

/** Tells whoever is about to write that nobody would answer now. */
export function UnreachableNote({ isToldElsewhere }: UnreachableNoteProps) {
  const connection = useConnection()
  const [lostAt] = useState(Date.now)
  const isNews = useHasPassed(lostAt + PATIENCE_MS)
  const { data: reason } = useResource(
    isNews && connection ? (signal) => findReason(connection, signal) : null,
  )
  if (!connection || !isNews || (isToldElsewhere && !reason)) return null
  const text = reason ? WORDS[reason] : SERVER_UNREACHABLE_MESSAGE
  // The browser is led to the sign-in page, and back.
  if (reason === 'signed out' && !isDesktopRuntime())
    return <ReadFailure text={text} retry="Reload" onRetry={() => window.location.reload()} />
  return <ReadFailure text={text} onRetry={() => connectNow(connection.session)} />
}

/** Fails as long as nobody answers. */
async function findReason(
  { session, transport, clock }: Connection,
  signal: AbortSignal,
): Promise<keyof typeof WORDS> {
  const path = '/access/profile'
  try {
    await transport.fetchLoomwellJson(path, { signal })
  } catch (failure) {
    if (isNetworkSignIn(failure) || (await isSentElsewhere(session.apiBase + path, signal)))
      return 'signed out'
    // Older deployments don't have this, and say so.
    if (!isRefusal(failure)) throw failure
  }
  // A deployment that is back connects at once.
  connectNow(session)
  await sleep(clock, PATIENCE_MS, signal)
  return 'blocked'
}

/** Requests to the deployment follow nobody to another server, and so don't tell this from a lost connection. */
const isSentElsewhere = async (url: string, signal: AbortSignal) =>
  (await fetch(url, { redirect: 'manual', signal })).type === 'opaqueredirect'
