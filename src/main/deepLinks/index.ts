import type { HostWindow } from '@loomwell/desktop-host'
import type { IntegrationClaim, ReturningClaim } from '@shared/bridge'
import type { StartedClaims } from '../oauth/startedClaims'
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
  startedClaims: Pick<StartedClaims, 'ownerOf'>
  /** The deployment that takes the claim. */
  getActiveId(): string | null
  getMainWindow(): HostWindow | null
}

export function createDeepLinks({
  scheme,
  readiness,
  startedClaims,
  getActiveId,
  getMainWindow,
}: DeepLinksDeps): DeepLinks {
  let pendingLink: IntegrationClaim | null = null

  /** Null unless it was begun here, and at the deployment that the window shows. */
  function recognise({ provider, claimId }: IntegrationClaim): ReturningClaim | null {
    const owner = startedClaims.ownerOf(claimId)
    if (!owner || owner.instanceId !== getActiveId()) return null
    return { provider, claimId, instanceId: owner.instanceId, userId: owner.userId }
  }

  function deliver(window: HostWindow) {
    // The person may have gone to another deployment meanwhile.
    const claim = pendingLink && recognise(pendingLink)
    pendingLink = null
    if (claim) sendToWindow(window, 'integrations:claim', claim)
  }

  function handleIncomingDeepLink(link: string) {
    const claim = parseIntegrationClaimLink(link, scheme)
    if (!claim) {
      // What stands behind the place may be a secret of somebody's sign-in.
      const place = link.replace(/[?#].*/s, '')
      console.warn(`[deep-link] ignoring unrecognized or malformed link: ${place}`)
      return
    }
    if (!recognise(claim)) {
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
