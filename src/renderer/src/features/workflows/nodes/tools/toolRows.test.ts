/*
 * Checks the rules for switching capabilities on, for recognising the sending account and for
 * listing rows that are on but not offered. The helpers build a provider list, an offer and a node
 * with harmless defaults, and each test overrides only what it is about. `toMatchObject` compares
 * just the named fields, so other capabilities may change without failing these tests.
 */
import { expect, it } from 'vitest'
import { emptyCapabilities } from '@renderer/features/workflowGraph'
import type { AgentNode } from '@renderer/services/loomwell/workflows/graph'
import {
  type EmailProviderChoice,
  NO_TOOL_CHOICES,
  type ToolChoices,
} from '@renderer/services/loomwell/workflows/toolChoices'
import { withCapability } from './capabilityPolicy'
import { familyRows } from './familyRows'
import { describeSending, sendingAccountOf } from './sendingAccount'
import { type ToolOffer, toolRows } from './toolRows'

const gmail: EmailProviderChoice = {
  id: 'gmail',
  label: 'Gmail',
  available: true,
  email: 'maria@northlight.example',
  identity: 'a'.repeat(64),
  reason: null,
}
const outlook: EmailProviderChoice = {
  ...gmail,
  id: 'outlook',
  label: 'Outlook',
  identity: 'b'.repeat(64),
}
/**
 * An account that is not connected. Beside `gmail` it leaves one available account, whereas
 * `gmail` with `outlook` makes two.
 */
const away: EmailProviderChoice = { ...outlook, available: false, identity: null }
const emailOf = (...providers: EmailProviderChoice[]) => ({
  isAvailable: true,
  reason: null,
  providers,
})
/**
 * `families` is an empty list, not null, because null makes `familyRows` read each family's own
 * switch instead. The given choices come last and win.
 */
const offerOf = (choices: Partial<ToolChoices> = {}): ToolOffer => ({
  status: 'known',
  choices: { ...NO_TOOL_CHOICES, isSupported: true, families: [], ...choices },
  groups: [],
})
const nodeWith = (change: object = {}): AgentNode => ({
  id: 'write',
  type: 'agent',
  agent: {
    capabilities: { ...emptyCapabilities(), ...change },
    scope: { spaces: ['engineering'] },
  },
})

// The second and third rows belong together: history needs access, so 'off' rises to 'read_only',
// but 'read_write' is not lowered. In the last row only `gmail` is available, so its id and
// identity are filled in.
it.each([
  ['web_search', {}, { web_search: true, external_image_search: false }],
  ['history', {}, { history: true, loomwell: 'read_only' }],
  ['history', { loomwell: 'read_write' }, { history: true, loomwell: 'read_write' }],
  ['send_email', {}, { email_provider: 'gmail', email_account_identity: gmail.identity }],
])('switches on %s beside %j', (key, before, after) => {
  const node = withCapability(nodeWith(before), key, true, emailOf(gmail, away))
  expect(node.agent.capabilities).toMatchObject(after)
})

it('leaves a step its Spaces when its access to them is of a kind that only newer deployments know', () => {
  // Only 'off' removes the scope. A test for the known levels instead would take the Spaces away
  // here.
  const before = nodeWith({ loomwell: 'suggest' })
  const { agent } = withCapability(before, 'analysis', true, null)
  expect(agent).toMatchObject({ capabilities: { loomwell: 'suggest' }, scope: before.agent.scope })
})

it('chooses no account for anybody who has two', () => {
  // With two available accounts both fields become null rather than staying undefined, so the step
  // counts as 'open' and not as 'older'.
  const { agent } = withCapability(nodeWith(), 'send_email', true, emailOf(gmail, outlook))
  expect(agent.capabilities).toMatchObject({ email_provider: null, email_account_identity: null })
})

// 'outlook' leads to `away`, whose identity is null, so the state is 'changed' whatever identity
// was stored. The empty change leaves both fields undefined while sending is on, which makes the
// step 'older'.
it.each([
  ['the chosen one', { email_provider: 'gmail', email_account_identity: gmail.identity }, 'ready'],
  ['another one', { email_provider: 'gmail', email_account_identity: 'c'.repeat(64) }, 'changed'],
  ['none any more', { email_provider: 'outlook', email_account_identity: 'b' }, 'changed'],
  ['whichever there is', {}, 'older'],
  ['none yet', { email_provider: null, email_account_identity: null }, 'open'],
])('knows when the connected account is %s', (_, change, state) => {
  const policy = { send_email: true, ...change }
  expect(sendingAccountOf(policy, [gmail, away]).state).toBe(state)
  // `gmail` is available in this list, so `describeSending` gets past its check for a usable
  // account and reaches the state.
  if (state === 'changed') {
    expect(describeSending(policy, emailOf(gmail, away))).toMatch(
      /^The saved email account changed/,
    )
  }
})

it('lets everything that is on be switched off, also when it is not offered any more', () => {
  // 'pdf' and 'gone' are on in the policy, but the offer names neither, so their rows can only
  // come from the policy.
  const policy = { ...emptyCapabilities(), pdf: true, mcp_connectors: ['gone'] }
  const byKey = (offer: ToolOffer) => new Map(toolRows(policy, offer).map((row) => [row.key, row]))
  const known = byKey(offerOf())
  expect(known.get('pdf')).toMatchObject({ isOn: true, obstacle: 'Not supported by Workflows.' })
  expect(known.get('gone')).toMatchObject({ isOn: true, label: 'Unavailable MCP · gone' })
  // Nobody says that something is missing before it is known.
  const unknown = byKey({ ...offerOf(), status: 'loading' })
  // The same policy gives a neutral label while the offer is loading.
  expect(unknown.get('gone')?.label).toBe('Saved MCP · gone')
  expect(unknown.get('notifications')?.description).not.toMatch(/Not supported/)
})

it('shows a stored level where its application is not connected, so that it can be lowered', () => {
  const family = (key: string, provider: string, connected: boolean) => ({
    key,
    provider,
    connected,
    supports_write: false,
  })
  // No family supports writing, so a 'read_write' option can come only from a stored level.
  const families = [
    family('gmail', 'google', true),
    family('outlook_calendar', 'microsoft', false),
    family('sharepoint', 'microsoft', false),
  ]
  // `google: true` is the older form and gives Gmail 'read_only'. SharePoint keeps its stored
  // 'read_write' beside 'off' though no Microsoft account is connected. Outlook Calendar is off
  // and has no account, so it gets no row.
  const policy = { google: true, sharepoint: 'read_write' }
  const rows = familyRows(policy, offerOf({ families }))
  expect(rows.map(({ family: { key }, level, options }) => [key, level, ...options])).toEqual([
    ['gmail', 'read_only', 'off', 'read_only'],
    ['sharepoint', 'read_write', 'off', 'read_write'],
  ])
})
