/*
 * Lists what the steps of a workflow can be allowed to use: providers for sending email, families
 * of integrations, and connectors. One route builds the list anew for the signed-in person from
 * connections, workspace apps and tool servers, with a few constant entries among them. Only the
 * connectors come in pages; the other parts are repeated whole with each page.
 */
import { z } from 'zod'
import type { Person } from '../data/people.ts'
import { cursor, pageOf } from '../http/paging.ts'
import type { Routes } from '../http/routes.ts'
import { positiveNumber } from '../http/schemas.ts'
import { stableId } from '../ids.ts'
import { sha256 } from '../sha256.ts'
import type { World } from '../world.ts'

/** Fewer than anybody asks for, so that clients have to read on. */
const MAX_PAGE = 2

/**
 * Whether a family is connected is not kept here but follows from its provider, so one Google
 * connection marks all seven Google families as connected.
 */
const families: [key: string, provider: 'google' | 'microsoft', supports_write: boolean][] = [
  ['gmail', 'google', true],
  ['google_calendar', 'google', true],
  ['google_contacts', 'google', false],
  ['google_drive', 'google', true],
  ['google_sheets', 'google', true],
  ['google_docs', 'google', true],
  // Newer than the clients that there are.
  ['google_forms', 'google', false],
  ['outlook_mail', 'microsoft', false],
  ['outlook_calendar', 'microsoft', true],
  ['sharepoint', 'microsoft', true],
]

/** What the steps of a workflow can be allowed to use. */
export function workflowToolRoutes({ signedIn }: Routes, { data }: World) {
  // Takes the first fitting connection; undefined means that the person has none with this
  // provider.
  const accountOf = (user: Person, provider: 'google' | 'microsoft') =>
    data.connections.find((each) => each.user_id === user.id && each.provider === provider)

  function emailProvider(user: Person, id: 'gmail' | 'outlook', label: string) {
    const account = accountOf(user, id === 'gmail' ? 'google' : 'microsoft')
    // The four fields after the label hang on the same account: with one, `reason` is null;
    // without one, `email` and `identity` are. The hash joins id and address, so it stays equal
    // until the address changes.
    return {
      id,
      label,
      available: account !== undefined,
      email: account?.email ?? null,
      identity: account ? sha256(`${id} ${account.email}`) : null,
      reason: account ? null : `Connect ${label} with email sending access.`,
    }
  }
  // The constant entries get their ids from fixed words, so that an id noted from one answer still
  // fits the next.
  const connectorsOf = (user: Person) => [
    ...data.workspaceApps.map(({ enabled, id, label }) => ({
      id,
      label,
      available: enabled,
      reason: 'Articles, prices and what is in stock.',
    })),
    {
      id: stableId('connector carriers'),
      label: 'Carriers',
      available: true,
      reason: null,
    },
    {
      id: stableId('connector helpdesk'),
      label: 'Help desk',
      available: false,
      reason: 'Sign in to it again in Settings.',
    },
    ...data.toolServers.of(user).map(({ enabled, id, name }) => ({
      id,
      label: name,
      available: enabled,
      reason: null,
    })),
  ]

  const query = z.strictObject({ limit: positiveNumber, cursor: cursor.optional() })
  signedIn.get('/workflow-tool-choices', { query }, ({ query: { limit, cursor: after }, user }) => {
    // A limit of 50 becomes 2, while a limit of 1 stays 1.
    const page = { limit: Math.min(limit, MAX_PAGE), cursor: after }
    // Pages go by label. The fields of the page are spread into the top level of the answer, so
    // their names must not clash with the ones above them.
    const connectors = pageOf(connectorsOf(user), { by: ({ label }) => label }, page)
    return {
      supported: true,
      web_search_supported: true,
      analysis_supported: true,
      email_send_supported: true,
      email_send_available: true,
      email_send_reason: null,
      email_send_providers: [
        emailProvider(user, 'outlook', 'Outlook'),
        emailProvider(user, 'gmail', 'Gmail'),
      ],
      integration_families: families.map(([key, provider, supports_write]) => ({
        key,
        provider,
        connected: accountOf(user, provider) !== undefined,
        supports_write,
      })),
      ...connectors,
    }
  })
}
