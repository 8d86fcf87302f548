/*
 * Keeps the connection to the blueprint repository as one shared record, which managers change and
 * signed-in people see as a status. Installing stores a key and switches blueprints on; later
 * changes need an installed app, and removing it clears the key. The status is worked out from the
 * record and the settings at each request, so nothing has to be updated when either changes. The
 * routes are offered only while the setting is something other than 'absent'.
 */
import { z } from 'zod'
import { notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

/** Whether the deployment has blueprints, and the key by which it reaches their repository. */
export function blueprintAppRoutes(routes: Routes, { data, settings }: World) {
  const { blueprints } = data
  const offered = routes.onlyWhile(() => settings.blueprints !== 'absent')
  const managers = offered.holding('manage_workspace_apps')

  // Tells only whether a key is stored; the key itself is in none of these answers.
  const connection = () => {
    const { app } = blueprints
    return { installed: app.installed, enabled: app.enabled, configured: app.key !== null }
  }
  // The first reason that applies wins, so the order matters: an app that is switched off and also
  // lacks a key reports 'key_required', not 'disabled'.
  function state() {
    const { app, isReachable } = blueprints
    if (!app.installed) return 'not_installed'
    if (app.key === null) return 'key_required'
    if (!app.enabled) return 'disabled'
    // Any key containing 'wrong' plays the part of a refused one. The package routes make the same
    // test and answer 403, so both must change together.
    if (app.key.includes('wrong')) return 'authorization_required'
    if (!isReachable) return 'unreachable'
    return settings.blueprints === 'browsing' ? 'browse_only' : 'available'
  }
  offered.signedIn.get('/blueprints/status', {}, () => {
    const now = state()
    // Stays false for an app that is switched off, even while the repository itself answers.
    const reachable = now === 'available' || now === 'browse_only'
    return {
      ...connection(),
      reachable,
      repository_protocol_version: reachable ? 1 : null,
      loomwell_scaffold_v1: settings.blueprints !== 'browsing',
      review_content_v1: settings.blueprints === 'documents',
      ...(settings.blueprints === 'skills' ? { skill_package_v2: true } : {}),
      state: now,
      error: null,
    }
  })

  const record = () => ({
    ...connection(),
    ...(blueprints.app.installed ? { repository_url: blueprints.app.repository_url } : {}),
    allow_local_repository: false,
  })
  // Returns the record, so a handler can check and change it in one expression; when nothing is
  // installed it throws before any change is made.
  const installed = () => {
    if (!blueprints.app.installed) throw notFound('Blueprints are not installed')
    return blueprints.app
  }
  const key = z.strictObject({ api_key: z.string().min(1), repository_url: z.url().optional() })
  // Without an address in the body the stored one stays, so changing the key does not move the
  // repository.
  const store = ({ api_key, repository_url }: z.output<typeof key>) =>
    Object.assign(blueprints.app, {
      key: api_key,
      repository_url: repository_url ?? blueprints.app.repository_url,
    })

  managers.get('/admin/apps/blueprints', {}, record)
  // Posting again to an installed app replaces its key and switches it back on.
  managers.post('/admin/apps/blueprints', { body: key }, ({ body }) => {
    Object.assign(store(body), { installed: true, enabled: true })
    return record()
  })
  managers.put('/admin/apps/blueprints/key', { body: key }, ({ body }) => {
    // Called only for its refusal: no key may be stored through this route before the app is
    // installed.
    installed()
    store(body)
    return record()
  })
  const availability = z.strictObject({ enabled: z.boolean() })
  managers.patch('/admin/apps/blueprints', { body: availability }, ({ body }) => {
    Object.assign(installed(), body)
    return record()
  })
  managers.delete('/admin/apps/blueprints', {}, () => {
    // The repository address is left in the record, though hidden while nothing is installed, and
    // a new installation without an address takes it up again.
    Object.assign(installed(), { installed: false, enabled: false, key: null })
  })
}
