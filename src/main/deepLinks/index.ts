import type { HostWindow } from '@loomwell/desktop-host'
import type { IntegrationClaim } from '@shared/bridge'
import { focusWindow, sendToWindow } from '../windows/messages'
import type { Readiness } from '../windows/readiness'
import { findDeepLinkInArgv, parseIntegrationClaimLink } from './integrationClaimLink'

/** Hands links that open the program to the page of the main window, as soon as one listens. */
export interface DeepLinks {
  handleIncomingDeepLink(link: string): void
  /** Follows the first link among the arguments of a launch. */
  handleLaunchArguments(launchArguments: readonly string[]): void
  /** A held link goes to this window, the newest main window. */
  followMainWindow(window: HostWindow): void
}

export interface DeepLinksDeps {
  scheme: string
  readiness: Readiness
  /** What this program asked a deployment for. Anyone may make a link, and it would join their account. */
  startedClaims: ReadonlySet<string>
  getMainWindow(): HostWindow | null
}

export function createDeepLinks({
  scheme,
  readiness,
  startedClaims,
  getMainWindow,
}: DeepLinksDeps): DeepLinks {
  let pendingLink: IntegrationClaim | null = null

  function deliver(window: HostWindow) {
    if (pendingLink) sendToWindow(window, 'integrations:claim', pendingLink)
    pendingLink = null
  }

  function handleIncomingDeepLink(link: string) {
    const claim = parseIntegrationClaimLink(link, scheme)
    if (!claim) {
      console.warn(`[deep-link] ignoring unrecognized or malformed link: ${link}`)
      return
    }
    if (!startedClaims.has(claim.claimId)) {
      console.warn('[deep-link] ignoring a claim that was not started here')
      return
    }
    pendingLink = claim
    const window = getMainWindow()
    if (!window) return
    if (readiness.isReady(window)) focusWindow(window)
    readiness.whenReady(window, () => deliver(window))
  }

  return {
    handleIncomingDeepLink,
    handleLaunchArguments(launchArguments) {
      const link = findDeepLinkInArgv(launchArguments, scheme)
      if (link) handleIncomingDeepLink(link)
    },
    followMainWindow: (window) => readiness.whenReady(window, () => deliver(window)),
  }
}
