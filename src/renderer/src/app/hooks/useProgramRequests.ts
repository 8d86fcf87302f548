import type { IntegrationClaim, LoomwellBridge } from '@shared/bridge'
import { isRecord } from '@shared/json/records'
import { useEffect, useState } from 'react'
import type { PendingIntegrationClaim } from '@renderer/features/connections'

export function parseIntegrationClaim(value: unknown): IntegrationClaim | null {
  const { provider, claimId } = isRecord(value) ? value : {}
  const isKnown = provider === 'google' || provider === 'microsoft'
  return isKnown && typeof claimId === 'string' && claimId ? { provider, claimId } : null
}

interface RequestHandlers {
  navigate(path: string): void
  openSettings(section: string): void
}

/** Takes people where the tray, a link or the meeting bar sends them. */
export function useProgramRequests(
  bridge: LoomwellBridge | undefined,
  { navigate, openSettings }: RequestHandlers,
): PendingIntegrationClaim | null {
  const [pendingClaim, setPendingClaim] = useState<PendingIntegrationClaim | null>(null)

  useEffect(() => {
    if (!bridge) return
    const subscriptions = [
      bridge.on('meetings:open-summary', ({ recordingId }) => {
        if (recordingId)
          navigate(`/recordings?recording=${encodeURIComponent(recordingId)}&tab=summary`)
      }),
      bridge.on('navigate:dictation-settings', () => openSettings('speech')),
      bridge.on('integrations:claim', (payload) => {
        const claim = parseIntegrationClaim(payload)
        if (!claim) return console.warn('[integrations] ignoring malformed claim event')
        setPendingClaim({ ...claim, receivedAt: Date.now() })
        openSettings('apps')
      }),
    ]
    return () => subscriptions.forEach((unsubscribe) => unsubscribe())
  }, [bridge, navigate, openSettings])

  return pendingClaim
}
