import type { JsonRecord } from '@shared/json/records'
import type { Instances, Roster } from '../instances'
import { withLoomwellErrorEnvelope } from './errorEnvelope'

function resolveActiveBaseUrl(roster: Roster): string {
  const active = roster.active()
  if (!active) throw new Error('No active Instance. Sign in to a Deployment first.')
  return active.baseUrl
}

/** Runs a request of a window against the deployment that is active now, and only that one. */
export type OnActiveDeployment = (
  args: JsonRecord,
  request: (baseUrl: string) => Promise<unknown>,
) => Promise<unknown>

export const createOnActiveDeployment =
  ({ roster, issuers }: Pick<Instances, 'roster' | 'issuers'>): OnActiveDeployment =>
  async (args, request) => {
    const baseUrl = resolveActiveBaseUrl(roster)
    // A window that has not heard of a switch yet still sends the token of the deployment before.
    if ([args.accessToken, args.refreshToken].some((token) => issuers.isForeign(token, baseUrl))) {
      throw new Error('This sign-in belongs to another Deployment.')
    }
    return withLoomwellErrorEnvelope(async () => {
      const answer = await request(baseUrl)
      issuers.note(baseUrl, answer)
      return answer
    })
  }
