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
  /**
   * What this program asked for, and at which deployment. Anyone may make a link, and it would join their
   * account.
   */
  startedClaims: ReadonlyMap<string, string>
  /** The deployment that takes the claim. */
  getActiveBaseUrl(): string | undefined
  getMainWindow(): HostWindow | null
}

export function createDeepLinks({
  scheme,
  readiness,
  startedClaims,
  getActiveBaseUrl,
  getMainWindow,
}: DeepLinksDeps): DeepLinks {
  let pendingLink: IntegrationClaim | null = null

  const wasStartedHere = ({ claimId }: IntegrationClaim) =>
    startedClaims.has(claimId) && startedClaims.get(claimId) === getActiveBaseUrl()

  function deliver(window: HostWindow) {
    // The person may have gone to another deployment meanwhile.
    if (pendingLink && wasStartedHere(pendingLink)) {
      sendToWindow(window, 'integrations:claim', pendingLink)
    }
    pendingLink = null
  }

  function handleIncomingDeepLink(link: string) {
    const claim = parseIntegrationClaimLink(link, scheme)
    if (!claim) {
      console.warn(`[deep-link] ignoring unrecognized or malformed link: ${link}`)
      return
    }
    if (!wasStartedHere(claim)) {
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
