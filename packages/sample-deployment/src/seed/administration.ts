/*
 * Fills a new world with what an administrator would find after a month: roles and rules, a log of
 * connections, and the outside services. Each function writes straight into `data` and counts its
 * times back from the deployment's clock. Ids come from `stableId` with a descriptive text, so one
 * record can point at another by repeating that text.
 */
import { DAY, isoTime } from '../clock.ts'
import { capabilityCatalogue } from '../data/access/roles.ts'
import { agentSeeds, createAgent, unstoredAgents } from '../data/agents.ts'
import { stableId } from '../ids.ts'
import type { World } from '../world.ts'
import type { Team } from './people.ts'
import { noOAuthClient, type OAuthClient } from '../data/administration.ts'

export function seedRoles({ clock, data }: World, { ines, jonas, maria, tomas }: Team) {
  const all = [maria, ines, tomas, jonas].map(({ id }) => id)
  // Taken from the catalogue, so a capability that is added there belongs to the Super Admin
  // without a change here.
  const everything = capabilityCatalogue.map(({ key }) => key)
  data.access.roles.push(
    {
      id: stableId('role super admin'),
      name: 'Super Admin',
      fixed: true,
      default_key: 'super_admin',
      capabilities: everything,
      spaces: {},
      managed_scope: [],
      members: [jonas.id],
    },
    {
      id: stableId('role member'),
      name: 'Member',
      fixed: false,
      default_key: 'member',
      capabilities: ['use_company_wide_search'],
      spaces: {},
      managed_scope: [],
      members: all,
    },
    {
      id: stableId('role hiring'),
      name: 'Hiring',
      fixed: false,
      default_key: null,
      capabilities: ['manage_invitations'],
      spaces: { [stableId('space people')]: 'writer' },
      managed_scope: [],
      members: [ines.id],
    },
  )
  data.rules.add('Nothing that names a customer leaves the company by itself.', null, jonas)
  data.rules.add('Notes of mine may be put in order without asking me.', maria.id, maria)
  // Repeats the text from which the id of the Hiring role was made, so that the entry points at
  // that role.
  data.access.changed(jonas, 'access.role_create', stableId('role hiring'))
  // Dates everything that is in the log so far, not just the entry above. Entries that need a date
  // of their own have to be added after this.
  for (const event of data.access.log) event.occurred_at = isoTime(clock.now() - 30 * DAY)
}

/** Two pages of what people did with the tools of the team. */
export function seedConnectionLog({ clock, data }: World, { ines, jonas, tomas }: Team) {
  const stock = { server_label: 'Stock list', shared: true, host: 'stock.northlight.example' }
  // Builds on `stock`, so both kinds of event carry the same label and host.
  const key = { ...stock, authentication: 'API key' }
  const tracker = { server_label: 'Issue tracker', host: 'tracker.northlight.example' }
  const events = [
    { ...stock, actor: jonas, event_type: 'connection_created' },
    { ...key, actor: jonas, event_type: 'connection_updated' },
    { ...tracker, actor: tomas, event_type: 'connection_created' },
    { ...tracker, actor: tomas, event_type: 'oauth_authorized', authentication: 'OAuth' },
    { ...key, actor: null, event_type: 'auth_failed' },
    { server_label: 'Old notes', actor: ines, event_type: 'connection_removed' },
  ]
  // Thirty entries, oldest first, one a day. Day 30 takes the first event, day 29 the second, and
  // day 24 starts again, since (30 - 24) % 6 is 0; each of the six comes up five times.
  for (let day = 30; day > 0; day -= 1) {
    // The actor is taken out because the log wants it as an argument of its own. The remainder
    // stays inside the list; the fallback satisfies the type of an indexed access.
    const { actor, ...event } = events[(30 - day) % events.length] ?? { actor: null }
    data.connectionLog.add({ ...event, occurred_at: isoTime(clock.now() - day * DAY) }, actor)
  }
}

/** Everything outside that the deployment works with: models, tools, e-mail, sign-in. */
export function seedServices({ clock, data, settings }: World) {
  // Thirty days ago, not the present: the moment from which the services count as set up.
  const now = isoTime(clock.now() - 30 * DAY)
  const provider = stableId('provider northlight')
  data.aiProviders.push({
    id: provider,
    name: 'Northlight AI',
    preset_key: 'northlight-ai',
    adapter_type: 'api_key',
    auth_method: 'api_key',
    is_active: true,
    configured: true,
    is_default: true,
    default_model: 'lumen-2',
    models: ['lumen-2', 'lumen-2-mini'].map((model_id) => ({ id: stableId(model_id), model_id })),
    allowed_task_modes: ['chat'],
    base_url: null,
    anthropic_workspace_id: null,
    trust_tier: 'standard',
    supports_priority_service_tier: false,
    service_tier: null,
    supports_vesk_gate: false,
  })
  // Refers to a model by its name, such as "lumen-2", and not by the id made from it, together
  // with the provider above.
  const chosen = (model: string) => ({ provider_config_id: provider, model })
  // Writes into the existing object, so references to `data.models` stay valid.
  Object.assign(data.models, {
    chat: chosen('lumen-2'),
    image: chosen('lumen-2'),
    small: chosen('lumen-2-mini'),
    review: chosen('lumen-2-mini'),
  })
  data.toolProviders.push(
    { app_key: 'exa', label: 'Exa', kind: 'search', url: 'https://search.northlight.example/mcp' },
    {
      app_key: 'pexels',
      label: 'Pexels',
      kind: 'images',
      url: 'https://images.northlight.example',
    },
  )
  data.workspaceApps.push({
    id: stableId('app stock'),
    app_key: 'stock-list',
    label: 'Stock list',
    url: 'https://stock.northlight.example/mcp',
    transport: 'streamable_http',
    auth_mode: 'api_key',
    kind: null,
    configured: true,
    enabled: true,
    auth_required: false,
    oauth_authorized_at: null,
    switched_off_by: [],
  })
  // The parameter hides the provider id of the same name outside. The empty client is spread
  // first, so the fields after it win.
  const client = (provider: string): OAuthClient => ({
    ...noOAuthClient,
    client_id: `northlight-${provider}`,
    client_secret: 'stored',
    updated_at: now,
    enabled: true,
  })
  if (settings.googleSignIn) data.oauth.google = client('google')
  // Microsoft's client has a tenant in addition. Without its setting, neither client is touched.
  if (settings.microsoftSignIn) {
    data.oauth.microsoft = { ...client('microsoft'), tenant: stableId('tenant Northlight') }
  }
  Object.assign(data.emailSetup, {
    api_key: 'stored',
    enabled: true,
    status: 'valid',
    last_validated_at: now,
  })
  // For an agent listed in `unstoredAgents` the second spread sets both fields to null; for the
  // others it spreads `false`, which adds nothing.
  for (const [key, content] of Object.entries(agentSeeds))
    data.agents.push({
      ...createAgent(content, key),
      ...(unstoredAgents.includes(key) && { definition_id: null, lock_version: null }),
    })
}
