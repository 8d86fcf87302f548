import { bindingOf } from '../approvals/bindings.ts'
import { knowledgeRequests } from '../approvals/knowledgeRequests.ts'
import { otherRequests } from '../approvals/otherRequests.ts'
import { blankProposal } from '../approvals/proposal.ts'
import type { Conversation } from '../data/chats.ts'
import { newId } from '../ids.ts'
import type { SampleDeployment } from '../world.ts'

const requests = { ...otherRequests, ...knowledgeRequests }

/** Has a proposal wait in a conversation without an agent, and says what a Yes to it is bound to. */
export function propose(
  { clock, data }: Pick<SampleDeployment, 'clock' | 'data'>,
  conversation: Conversation,
  name: keyof typeof requests,
) {
  const turnId = conversation.active_turn?.turn_id ?? newId()
  const { ask } = requests[name]({ clock, data }, data.person(conversation.user_id))
  const proposal = ask(blankProposal(conversation, turnId, newId(), clock.now()))
  conversation.pending_proposals.push(proposal)
  return { proposal, binding: name === 'forged' ? null : bindingOf(proposal) }
}
