import { z } from 'zod'
import { isoTime } from '../../clock.ts'
import { noOAuthClient, type OAuthClient } from '../../data/administration.ts'
import { conflict, invalid } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

const DIRECTORY_ID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

/** The clients with which this deployment signs people in at Google and Microsoft. */
export function signInClientRoutes({ holding }: Routes, { clock, data, settings }: World) {
  const managers = holding('manage_registration')
  const now = () => isoTime(clock.now())

  const common = ({ client_id, client_secret, redirect_uri, updated_at }: OAuthClient) => ({
    configured: client_id !== null,
    source: client_id === null ? 'unset' : 'db',
    client_id,
    has_client_secret: client_secret !== null,
    redirect_uri,
    updated_at,
  })
  const googleRecord = () => ({
    ...common(data.oauth.google),
    enabled: data.oauth.google.enabled,
    login_redirect_uri: data.oauth.google.redirect_uri,
  })
  const microsoftRecord = () => ({
    ...common(data.oauth.microsoft),
    tenant: data.oauth.microsoft.tenant,
    tenant_is_directory_id: DIRECTORY_ID.test(data.oauth.microsoft.tenant),
    graph_base_url: data.oauth.microsoft.graph_base_url,
    admin_consent_url: null,
    required_permissions: ['User.Read', 'Mail.ReadWrite', 'Calendars.ReadWrite'],
  })
  /** Replacing a client breaks everybody's connection, so it has to be confirmed. */
  function requireAcknowledgement(replaced: boolean, acknowledged: boolean | undefined) {
    if (replaced && !acknowledged) throw conflict('Everyone will have to connect again')
  }

  managers.get('/admin/google-oauth', {}, googleRecord)
  const google = z.strictObject({
    client_id: z.string().min(1),
    client_secret: z.string().optional(),
    redirect_uri: z.string().optional(),
    acknowledge_reconnect: z.boolean().optional(),
    enabled: z.boolean().optional(),
  })
  managers.put('/admin/google-oauth', { body: google }, ({ body }) => {
    const { acknowledge_reconnect, ...given } = body
    const held = data.oauth.google
    requireAcknowledgement(
      held.client_id !== null && held.client_id !== body.client_id,
      acknowledge_reconnect,
    )
    const client_secret = given.client_secret ?? held.client_secret
    if (!client_secret) throw invalid('client_secret', 'Enter the client secret')
    data.oauth.google = { ...held, ...given, client_secret, updated_at: now() }
    settings.googleSignIn = data.oauth.google.enabled
    return googleRecord()
  })
  managers.delete('/admin/google-oauth', {}, () => {
    data.oauth.google = noOAuthClient
    settings.googleSignIn = false
  })

  managers.get('/admin/microsoft-oauth', {}, microsoftRecord)
  const microsoft = z.strictObject({
    client_id: z.string().nullable(),
    client_secret: z.string().optional(),
    redirect_uri: z.string().optional(),
    tenant: z.string(),
    graph_base_url: z.string().nullable(),
    acknowledge_reconnect: z.boolean(),
  })
  managers.put('/admin/microsoft-oauth', { body: microsoft }, ({ body }) => {
    const { acknowledge_reconnect, ...given } = body
    const held = data.oauth.microsoft
    const replaced = held.client_id !== body.client_id || held.tenant !== body.tenant
    requireAcknowledgement(held.client_id !== null && replaced, acknowledge_reconnect)
    data.oauth.microsoft = { ...held, ...given, updated_at: now() }
    settings.microsoftSignIn = DIRECTORY_ID.test(body.tenant)
    return microsoftRecord()
  })
  managers.delete('/admin/microsoft-oauth', {}, () => {
    data.oauth.microsoft = noOAuthClient
    settings.microsoftSignIn = false
  })
}
