import type { JsonRecord } from '@shared/json/records'
import { hasSameContent } from '@renderer/kit/lib/sameContent'
import {
  type AgentNode,
  isAgentNode,
  type WorkflowNode,
} from '@renderer/services/loomwell/workflows/graph'

type AgentWork = AgentNode['agent']

const accountOf = ({ capabilities }: AgentWork) => [
  capabilities?.email_provider,
  capabilities?.email_account_identity,
]

const excludeEachOther = ({
  external_image_search: images,
  history,
  loomwell,
  web_search,
}: JsonRecord): boolean =>
  (web_search === true && images === true) || (history === true && loomwell === 'off')

/** An agent with a profile has its capabilities from there. */
const isAtOdds = ({ capabilities, profile }: AgentWork): boolean =>
  capabilities != null && (Boolean(profile) || excludeEachOther(capabilities))

/**
 * What a step may use, after two have changed it: some of it excludes or needs the rest. Where that was right on
 * both sides and no longer is, the person's choice stands.
 */
export function withSoundTools(
  node: WorkflowNode,
  mine: WorkflowNode | undefined,
  theirs: WorkflowNode | undefined,
): WorkflowNode {
  if (!isAgentNode(node) || !isAgentNode(mine) || !isAgentNode(theirs)) return node
  const sides = [mine.agent, theirs.agent]
  const hasMixedAccount = !sides.some((side) =>
    hasSameContent(accountOf(side), accountOf(node.agent)),
  )
  if (!hasMixedAccount && (!isAtOdds(node.agent) || sides.some(isAtOdds))) return node
  const { capabilities, profile } = mine.agent
  return { ...node, agent: { ...node.agent, capabilities, profile } }
}
