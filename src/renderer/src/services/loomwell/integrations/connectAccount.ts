import { sleep } from '@shared/time/clock'
import { isWebAddress } from '@shared/text/webAddress'
import type { Connection } from '@renderer/services/session/connection'
import { admit, InvalidAnswerError } from '../invalidAnswer'
import { isDesktopRuntime, isNotFound } from '../transport'
import { createIntegrationClient, type IntegrationClient } from './integrationClient'
import { type IntegrationConnectionStatus, isAccountConnection } from './integrationRecords'

const CLAIM_INTERVAL_MS = 500
const CLAIM_TIMEOUT_MS = 300_000

type ConnectContext = Pick<Connection, 'transport' | 'clock' | 'session'>

/**
 * Connects the person's Google account: in the program through their browser, on the web in a small window, which
 * another attempt takes over when `replaced` fires.
 */
export async function startGoogleIntegrationConnect(
  context: ConnectContext,
  replaced?: AbortSignal,
): Promise<IntegrationConnectionStatus> {
  const { transport } = context
  if (isDesktopRuntime())
    return admit(
      await transport.runCommand('loomwell_google_integration_desktop_connect', {}),
      isAccountConnection,
    )
  // A browser allows it only while it handles the click.
  const popup = window.open('', 'loomwell-google-connect', 'popup,width=520,height=700')
  if (!popup) throw new Error('Allow pop-ups for this Deployment to connect Google.')
  try {
    const client = createIntegrationClient(transport)
    const { url, claim_id } = await client.createGoogleIntegrationAuthUrl()
    if (!isWebAddress(url)) throw new InvalidAnswerError('Google has no web address.')
    popup.location.href = url
    return await claimAccount(client, claim_id, popup, context, replaced)
  } finally {
    if (!replaced?.aborted) popup.close()
  }
}

async function claimAccount(
  { claimGoogleIntegration }: IntegrationClient,
  claimId: string,
  popup: Pick<Window, 'closed'>,
  { clock, session }: ConnectContext,
  replaced?: AbortSignal,
) {
  const deadline = clock.now() + CLAIM_TIMEOUT_MS
  while (clock.now() < deadline) {
    replaced?.throwIfAborted()
    // The window may close itself as soon as the person is done.
    const wasClosed = popup.closed
    try {
      return await claimGoogleIntegration(claimId)
    } catch (failure) {
      if (!isNotFound(failure)) throw failure
    }
    if (wasClosed) throw new Error('Google authorization was cancelled.')
    await sleep(clock, CLAIM_INTERVAL_MS, session.signal)
  }
  throw new Error('Google connection timed out. Please try again.')
}

/** Only in the program, which opens the person's browser. */
export const startMicrosoftIntegrationConnect = async ({
  transport,
}: ConnectContext): Promise<IntegrationConnectionStatus> =>
  admit(
    await transport.runCommand('loomwell_microsoft_integration_desktop_connect', {}),
    isAccountConnection,
  )
