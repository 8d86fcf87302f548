/*
 * Answers signed-in people with one fixed status that says blueprints are not installed, whatever
 * the deployment holds.
 */
import type { Routes } from '../http/routes.ts'

/** Whether blueprints can be installed. */
export function blueprintRoutes({ signedIn }: Routes) {
  signedIn.get('/blueprints/status', {}, () => ({
    installed: false,
    configured: false,
    enabled: false,
    reachable: false,
    repository_protocol_version: null,
    loomwell_scaffold_v1: false,
    review_content_v1: false,
    state: 'not_installed',
  }))
}
