import type { LoomwellBridge, ReturningClaim } from '@shared/bridge'
import { useEffect, useEffectEvent } from 'react'
import { parseReturningClaim } from '@renderer/features/connections'
import { toast } from '@renderer/kit/toasts/toastStore'

interface RequestHandlers {
  navigate(path: string): void
  openSettings(section: string): void
  /** The person comes back from their browser, where they have connected an account. */
  onClaim(claim: ReturningClaim): void
}

const BEGUN_ANEW =
  'This window had stopped answering, so it was opened again: what you wrote is kept.'

/** Takes people where the tray, a link or the meeting bar sends them, and says why they are elsewhere. */
export function useProgramRequests(
  bridge: LoomwellBridge | undefined,
  { navigate, openSettings, onClaim }: RequestHandlers,
): void {
  const receiveClaim = useEffectEvent(onClaim)

  useEffect(() => {
    if (!bridge) return
    const subscriptions = [
      bridge.on('meetings:open-summary', ({ recordingId }) => {
        if (recordingId)
          navigate(`/recordings?recording=${encodeURIComponent(recordingId)}&tab=summary`)
      }),
      bridge.on('navigate:dictation-settings', () => openSettings('speech')),
      bridge.on('window:begun-anew', () => toast.info(BEGUN_ANEW, { duration: null })),
      bridge.on('integrations:claim', (payload) => {
        const claim = parseReturningClaim(payload)
        if (!claim) return console.warn('[integrations] ignoring malformed claim event')
        receiveClaim(claim)
        openSettings('apps')
      }),
    ]
    return () => subscriptions.forEach((unsubscribe) => unsubscribe())
  }, [bridge, navigate, openSettings])
}
