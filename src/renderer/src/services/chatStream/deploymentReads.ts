import {
  anything,
  filledText,
  flag,
  having,
  listOf,
  nullable,
  wholeNumber,
  type Check,
} from '@shared/json/checks'
import { isRecord } from '@shared/json/records'
import { encodeIdentifier } from '@shared/loomwellProtocol'
import type { LoomwellTransport } from '../loomwell/transport'
import { isChatConversation } from './conversation'
import type { ChatStreamReads } from './reads'

type Deployment = Pick<LoomwellTransport, 'fetchLoomwellJson'>

const isWorkPage = having({
  presentation_id: filledText,
  items: listOf(anything),
  high_water: wholeNumber(),
  has_more: flag,
  next_cursor: nullable(filledText),
})

function admit<T>(check: Check<T>, answer: unknown): T {
  if (!check(answer)) throw new Error('The deployment sent another record than the one asked for.')
  return answer
}

/** Reads straight from the deployment, on the desktop too: a turn must not wait for the main process. */
export function createChatStreamReads({ fetchLoomwellJson }: Deployment): ChatStreamReads {
  const pathOf = (conversationId: string) =>
    `/chat-conversations/${encodeIdentifier(conversationId)}`
  return {
    conversation: async (conversationId, signal) =>
      admit(isChatConversation, await fetchLoomwellJson(pathOf(conversationId), { signal })),
    async turnWork(conversationId, presentationId, { cursor, limit }, signal) {
      const query = new URLSearchParams({ limit: String(limit), ...(cursor && { cursor }) })
      const work = `${pathOf(conversationId)}/presentations/${encodeIdentifier(presentationId)}/work`
      return admit(isWorkPage, await fetchLoomwellJson(`${work}?${query}`, { signal }))
    },
  }
}

export interface CompanyWideSearchCapabilities {
  /** The deployment can search the whole company. */
  supported: boolean
  /** This person may do so. */
  eligible: boolean
}

/** Whether the composer may offer a search of the whole company. */
export async function getCompanyWideSearchCapabilities(
  { fetchLoomwellJson }: Deployment,
  signal: AbortSignal,
): Promise<CompanyWideSearchCapabilities> {
  const answer = await fetchLoomwellJson('/knowledge/capabilities', { signal })
  const search = isRecord(answer) && isRecord(answer.companyWideSearch) && answer.companyWideSearch
  return {
    supported: search !== false && search.supported === true,
    eligible: search !== false && search.eligible === true,
  }
}
