/*
 * Lets windows read the roster and the active session, and passes their changes on to the roster
 * actions and sessions. Handlers that change the roster or retry a session turn away auxiliary
 * windows before they touch anything. Arguments arrive unchecked, so each handler converts or
 * compares them itself.
 */
import { isRecord, recordOf, textOf } from '@shared/json/records'
import type { Instances } from '../instances'
import { httpJson, serverApiBaseUrl } from '../loomwellClient/transport'
import { isAuxiliaryWindowRole, type WindowRoles } from '../windows/roles'
import type { BridgeHandlers, ChannelsOf, PageCaller } from './bridgeHandlers'

/** The roster as windows see and change it. Only the main window changes it. */
export function instanceHandlers(
  { rosterActions, roster, sessions }: Instances,
  roles: WindowRoles,
): BridgeHandlers<ChannelsOf<'instances'>> {
  // Must come first in a handler: its throw rejects the request before any change has begun.
  function refuseAuxiliary({ window }: PageCaller, action: string) {
    if (isAuxiliaryWindowRole(roles.getWindowRole(window))) {
      throw new Error(`Auxiliary windows cannot ${action}.`)
    }
  }

  return {
    'instances:list': () => sessions.publicRoster(),
    'instances:getActiveSession': () => ({
      accessToken: sessions.getSessionAccessToken(roster.activeId),
      identity: sessions.getSessionUser(roster.activeId),
    }),
    async 'instances:getBranding'(_, address) {
      // The address comes from the caller, not from the roster, and no access token goes along.
      const answer = await httpJson(serverApiBaseUrl(String(address)), 'GET', '/deployment')
      return isRecord(answer) ? answer : null
    },
    'instances:refreshBranding'() {
      if (roster.activeId) sessions.refreshInstanceBranding(roster.activeId)
    },
    async 'instances:add'(caller, request) {
      refuseAuxiliary(caller, 'add Deployments')
      const { baseUrl, displayName } = recordOf(request)
      return rosterActions.add(textOf(baseUrl) ?? '', textOf(displayName))
    },
    async 'instances:switch'(caller, instanceId) {
      refuseAuxiliary(caller, 'switch Deployments')
      await rosterActions.switchTo(String(instanceId))
    },
    async 'instances:signOut'(caller, instanceId) {
      refuseAuxiliary(caller, 'sign out Deployments')
      await rosterActions.signOut(String(instanceId))
    },
    async 'instances:retrySession'(caller, instanceId) {
      refuseAuxiliary(caller, 'retry Deployment sessions')
      // A window may still show the instance that was active before a switch. The first test also
      // keeps a null id from matching when nothing is active.
      if (!roster.activeId || instanceId !== roster.activeId) {
        throw new Error('Deployment is no longer active.')
      }
      // Waits for the refresh of a running session; a session that is newly started here refreshes
      // in the background.
      await sessions.retrySessionNow(roster.activeId)
    },
  }
}
