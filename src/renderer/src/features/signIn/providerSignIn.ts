import { sleep, type Clock } from '@shared/time/clock'
import type { SignInProvider } from '@renderer/services/loomwell/auth'
import { isNotFound, type LoomwellTransport } from '@renderer/services/loomwell/transport'
import type { AuthResponse } from '@renderer/services/session/authRecords'
import { SignInError } from './authErrors'

const BROWSER_SIGN_IN_TIMEOUT_MS = 300_000
const BROWSER_POLL_INTERVAL_MS = 500
/** A window that is just changing to another page may not hear that it shall close. */
const CLOSE_AGAIN_MS = 1000

/** A window of the browser that shows a provider's page. */
interface Popup {
  isClosed(): boolean
  show(url: string): void
  close(): void
}

/** Null when the browser does not allow it. */
export type OpenPopup = (name: string) => Popup | null

export const openBrowserPopup: OpenPopup = (name) => {
  const popup = window.open('', name, 'popup,width=520,height=700')
  return (
    popup && {
      isClosed: () => popup.closed,
      show: (url) => popup.location.replace(url),
      close() {
        popup.close()
        setTimeout(() => popup.close(), CLOSE_AGAIN_MS)
      },
    }
  )
}

/** Sends the person to the provider and waits until the deployment knows them. */
export async function signInWithPopup(
  provider: SignInProvider,
  inviteKey: string | undefined,
  {
    transport,
    clock,
    openPopup,
  }: { transport: LoomwellTransport; clock: Clock; openPopup: OpenPopup },
): Promise<AuthResponse> {
  const { label } = provider
  // Opened before anything is awaited: later the browser would no longer see the click behind it.
  const popup = openPopup(`loomwell-${label.toLowerCase()}-login`)
  if (!popup) {
    throw new SignInError(`Allow pop-ups for this Deployment to continue with ${label} sign-in.`)
  }
  try {
    const { url, poll } = await provider.createUrl(transport, inviteKey)
    popup.show(url)
    const deadline = clock.now() + BROWSER_SIGN_IN_TIMEOUT_MS
    while (clock.now() < deadline) {
      // People close it when they are done, too: the deployment is asked once more.
      const isClosed = popup.isClosed()
      const response = await poll().catch(acceptPending)
      if (response) return response
      if (isClosed) throw new SignInError(`${label} authorization was cancelled.`)
      await sleep(clock, BROWSER_POLL_INTERVAL_MS)
    }
    throw new SignInError(`${label} sign-in timed out. Please try again.`)
  } finally {
    popup.close()
  }
}

function acceptPending(failure: unknown): null {
  if (isNotFound(failure)) return null
  throw failure
}
