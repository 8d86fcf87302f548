/*
 * Lets managers read, replace and remove the OAuth clients held in `data.oauth`. Reads and
 * replacements answer with a record built afresh from that store, so the answer to a PUT shows
 * what was just written. A PUT runs its checks before its first write, so a refused request
 * changes nothing. Writes and deletions also set the matching sign-in flag in `settings`, and the
 * two have to change together.
 */
import { z } from 'zod'
import { isoTime } from '../../clock.ts'
import { noOAuthClient } from '../../data/administration.ts'
import { conflict, invalid } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

/**
 * Matches the whole text in either case, such as 8-4-4-4-12 hexadecimal digits. A tenant given by
 * a word such as `common` does not match.
 */
const DIRECTORY_ID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

/** The clients with which this deployment signs people in at Google and Microsoft. */
export function signInClientRoutes({ holding }: Routes, { clock, data, settings }: World) {
  const managers = holding('manage_registration')
  const now = () => isoTime(clock.now())

  type Provider = keyof typeof data.oauth
  const common = (provider: Provider) => {
    // The secret is read here only to tell whether one is held; the record carries that boolean
    // and not the secret.
    const { client_id, client_secret, redirect_uri, updated_at } = data.oauth[provider]
    return {
      configured: client_id !== null,
      source: client_id === null ? 'unset' : 'db',
      client_id,
      has_client_secret: client_secret !== null,
      redirect_uri,
      updated_at,
      ...(settings.managesCallbacks && {
        callback_uri: `https://hollin.northlight.example/v1/integrations/${provider}/callback`,
      }),
    }
  }
  function refuseOwnCallback({ redirect_uri }: { redirect_uri?: string | undefined }) {
    // Only a field that was sent is refused: leaving `redirect_uri` out passes, while an empty
    // text counts as sent.
    if (settings.managesCallbacks && redirect_uri !== undefined)
      throw invalid('redirect_uri', 'This deployment manages its callback itself')
  }
  const googleRecord = () => ({
    ...common('google'),
    enabled: data.oauth.google.enabled,
    login_redirect_uri: data.oauth.google.redirect_uri,
  })
  const microsoftRecord = () => {
    const { client_id, client_secret, graph_base_url, tenant } = data.oauth.microsoft
    // Consent is asked of one directory, so the link below needs a directory id as well as a
    // client id and a secret. If one of them is lacking, the link is null.
    const isDirectory = DIRECTORY_ID.test(tenant)
    return {
      ...common('microsoft'),
      tenant,
      tenant_is_directory_id: isDirectory,
      graph_base_url,
      admin_consent_url:
        isDirectory && client_id && client_secret
          ? `https://entra.northlight.example/${tenant}/adminconsent?client_id=${client_id}`
          : null,
      required_permissions: ['User.Read', 'Mail.ReadWrite', 'Calendars.ReadWrite'],
    }
  }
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
    refuseOwnCallback(body)
    const held = data.oauth.google
    // The first client needs no acknowledgement, as nobody can have connected through an earlier
    // one. Sending the same client id again, say to change the secret, needs none either.
    requireAcknowledgement(
      held.client_id !== null && held.client_id !== body.client_id,
      acknowledge_reconnect,
    )
    // Leaving the secret out keeps the one held. An empty one does not fall back to it, because
    // `??` replaces only null and undefined, so the next line refuses it.
    const client_secret = given.client_secret ?? held.client_secret
    if (!client_secret) throw invalid('client_secret', 'Enter the client secret')
    // Fields left out of the body keep their held values. `acknowledge_reconnect` was taken out
    // above so that it is not stored with the client.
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
    refuseOwnCallback(body)
    const held = data.oauth.microsoft
    // A change of tenant counts as a replacement too, even under the same client id. Clearing the
    // client id with null also has to be acknowledged if one was held.
    const replaced = held.client_id !== body.client_id || held.tenant !== body.tenant
    requireAcknowledgement(held.client_id !== null && replaced, acknowledge_reconnect)
    data.oauth.microsoft = { ...held, ...given, updated_at: now() }
    // Sign-in follows the form of the tenant: a directory id turns it on, and a word such as
    // `common` turns it off.
    settings.microsoftSignIn = DIRECTORY_ID.test(body.tenant)
    return microsoftRecord()
  })
  managers.delete('/admin/microsoft-oauth', {}, () => {
    data.oauth.microsoft = noOAuthClient
    settings.microsoftSignIn = false
  })
}
