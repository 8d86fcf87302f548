import type { IntegrationClaim } from '@shared/bridge'

const isProvider = (name: string | undefined): name is IntegrationClaim['provider'] =>
  name === 'google' || name === 'microsoft'

/** Reads `scheme://integrations/<provider>/claim?claim_id=…`, the only link that the program follows. */
export function parseIntegrationClaimLink(link: string, scheme: string): IntegrationClaim | null {
  if (!URL.canParse(link)) return null
  const { protocol, host, pathname, searchParams } = new URL(link)
  if (protocol !== `${scheme}:`) return null
  const [area, provider, action, ...more] = `${host}/${pathname}`.split('/').filter(Boolean)
  const claimId = searchParams.get('claim_id')
  if (area !== 'integrations' || action !== 'claim' || more.length > 0) return null
  return isProvider(provider) && claimId?.trim() ? { provider, claimId } : null
}

export const findDeepLinkInArgv = (
  launchArguments: readonly string[],
  scheme: string,
): string | undefined => launchArguments.find((argument) => argument.startsWith(`${scheme}://`))
