/*
 * Asks an address for its health and turns a failure into a line for people, unless the caller has
 * given up.
 */
import { untilAborted } from '@shared/async/untilAborted'
import { checkHealth } from '@renderer/services/loomwell/health'
import { createLoomwellTransport } from '@renderer/services/loomwell/transport'
import type { AuthPlatform } from '../authContext'
import { formatDeploymentConnectionError, SignInError } from '../authErrors'

/** Fails, in words for people, unless a deployment answers at this address. */
export async function checkDeployment(
  origin: string,
  platform: AuthPlatform,
  signal: AbortSignal,
): Promise<void> {
  const transport = createLoomwellTransport({ apiBase: `${origin}/v1`, signal }, platform)
  try {
    await untilAborted(checkHealth(transport), signal)
  } catch (failure) {
    // An aborted attempt throws the signal's own reason, so that a person who cancelled is not
    // told the server is unreachable.
    signal.throwIfAborted()
    throw new SignInError(formatDeploymentConnectionError(failure))
  }
}
