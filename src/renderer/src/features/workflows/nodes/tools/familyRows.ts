import type { JsonRecord } from '@shared/json/records'
import {
  INTEGRATION_FAMILIES,
  type IntegrationFamily,
  type IntegrationLevel,
  integrationLevel,
  isIntegrationLevel,
} from '@renderer/services/loomwell/workflows/integrationFamilies'
import type { ToolOffer } from './toolRows'

export interface FamilyRow {
  family: IntegrationFamily
  level: IntegrationLevel
  description: string
  options: readonly IntegrationLevel[]
}

/** The applications of connected accounts, and those that a step may use though they are not connected now. */
export function familyRows(policy: JsonRecord, { choices, status }: ToolOffer): FamilyRow[] {
  const isKnown = status === 'known'
  return INTEGRATION_FAMILIES.flatMap((family) => {
    const level = levelOf(policy, family, isKnown && choices.families === null)
    const choice = choices.families?.find(({ key }) => key === family.key)
    const row = { family, level, description: family.description }
    if (choice?.connected) {
      const canWrite = choice.supports_write || level === 'read_write'
      return { ...row, options: ['off', 'read_only', ...(canWrite ? ['read_write' as const] : [])] }
    }
    const isProviderConnected = choices.families?.some(
      ({ connected, provider }) => connected && provider === choice?.provider,
    )
    if (level === 'off') {
      // Nobody without an account there has to read all that it could do.
      const isHidden = !choice || (family.provider === 'Microsoft' && !isProviderConnected)
      return isHidden ? [] : { ...row, description: connect(family), options: ['off'] }
    }
    const reason = choice ? connect(family) : 'Not available on this Deployment.'
    return { ...row, ...(isKnown && { description: reason }), options: ['off', level] }
  })
}

const connect = ({ provider }: IntegrationFamily) => `Connect ${provider} in Settings.`

/** Where the deployment does not tell applications apart, older policies keep their own switches. */
function levelOf(policy: JsonRecord, family: IntegrationFamily, hasSwitch: boolean) {
  const own = policy[family.key]
  if (hasSwitch) return isIntegrationLevel(own) ? own : 'off'
  return integrationLevel(policy, family)
}
