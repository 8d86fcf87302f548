import { type JsonRecord, textOf } from '@shared/json/records'
import type { AgentNode } from '@renderer/services/loomwell/workflows/graph'
import type { IntegrationLevel } from '@renderer/services/loomwell/workflows/integrationFamilies'
import type { EmailChoices } from '@renderer/services/loomwell/workflows/toolChoices'

/** Why no more of the connected tool servers can be switched on for a step, if that is so. */
export const whyFull = (policy: JsonRecord): string | false =>
  connectorsOf(policy).length >= 100 && 'A maximum of 100 MCPs can be enabled for one Agent Node.'

/** What the step may do in its Spaces: "off", "read_only" or "read_write". */
export const loomwellLevel = ({ loomwell }: JsonRecord): string => textOf(loomwell) ?? 'off'

/** The connected tool servers that the step may use, as they were switched on. */
export const connectorsOf = ({ mcp_connectors }: JsonRecord): readonly string[] =>
  Array.isArray(mcp_connectors)
    ? mcp_connectors.filter((id): id is string => typeof id === 'string')
    : []

export const withPolicy = (node: AgentNode, capabilities: JsonRecord): AgentNode => ({
  ...node,
  agent: { ...node.agent, capabilities },
})

export const withLoomwellLevel = (policy: JsonRecord, loomwell: IntegrationLevel): JsonRecord => ({
  ...policy,
  loomwell,
  // Earlier conversations are read by way of it.
  ...(loomwell === 'off' && { history: false }),
})

/** Switches a capability on or off, and with it whatever cannot stay as it was. */
export function withCapability(
  node: AgentNode,
  key: string,
  isOn: boolean,
  email: EmailChoices | null,
): AgentNode {
  const before = node.agent.capabilities ?? {}
  const policy: JsonRecord = { ...before, [key]: isOn }
  if (isOn && key === 'web_search') policy.external_image_search = false
  if (isOn && key === 'history' && loomwellLevel(before) === 'off') policy.loomwell = 'read_only'
  if (isOn && key === 'send_email' && email?.providers && before.email_provider === undefined) {
    const available = email.providers.filter((provider) => provider.available)
    const [only] = available.length === 1 ? available : []
    policy.email_provider = only?.id ?? null
    policy.email_account_identity = only?.identity ?? null
  }
  const changed = withPolicy(node, policy)
  // Without access a step has no Spaces.
  if (loomwellLevel(policy) === 'off') delete changed.agent.scope
  return changed
}

export const withConnector = (policy: JsonRecord, id: string, isOn: boolean): JsonRecord => {
  const others = connectorsOf(policy).filter((each) => each !== id)
  return { ...policy, mcp_connectors: isOn ? [...others, id] : others }
}
