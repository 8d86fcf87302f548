import { nextNodeId, workflowGraphConnections } from '@renderer/features/workflowGraph'
import {
  isAgentNode,
  isReviewNode,
  type ReviewNode,
  type WorkflowGraph,
  type WorkflowNode,
} from '@renderer/services/loomwell/workflows/graph'

/** A question that the person has put between a step and whatever follows it. */
interface AddedQuestion {
  /** The step behind which it stands. */
  agentId: string
  question: ReviewNode
}

const findNode = ({ nodes }: WorkflowGraph, nodeId: string | null | undefined) =>
  nodes.find(({ id }) => id === nodeId)

const agentBefore = ({ nodes }: WorkflowGraph, nodeId: string) =>
  nodes.find((node) => isAgentNode(node) && node.next === nodeId)?.id

/** Whether two questions with the same id are one: they ask the same thing, or stand behind the same step. */
function isSameQuestion(mine: WorkflowGraph, theirs: WorkflowGraph, { id, question }: ReviewNode) {
  const [other, agentId] = [findNode(theirs, id), agentBefore(mine, id)]
  if (!isReviewNode(other)) return false
  if (question && other.question) return question === other.question
  return !agentId || agentId === agentBefore(theirs, id)
}

/**
 * Gives new ids to questions of the person where somebody else has taken theirs for something else. Returns the
 * new ids by the former ones.
 */
export function freeQuestionIds(
  base: WorkflowGraph,
  mine: WorkflowGraph,
  theirs: WorkflowGraph,
): ReadonlyMap<string, string> {
  const ids = new Map<string, string>()
  const taken = [...mine.nodes, ...theirs.nodes]
  for (const node of mine.nodes) {
    const isNew = isReviewNode(node) && !findNode(base, node.id)
    if (!isNew || !findNode(theirs, node.id) || isSameQuestion(mine, theirs, node)) continue
    const id = nextNodeId({ ...mine, nodes: taken }, 'question')
    taken.push({ ...node, id })
    ids.set(node.id, id)
  }
  return ids
}

export function withIds(graph: WorkflowGraph, ids: ReadonlyMap<string, string>): WorkflowGraph {
  if (ids.size === 0) return graph
  const renamed = (node: WorkflowNode) => {
    const next = isAgentNode(node) && ids.get(node.next ?? '')
    return { ...node, id: ids.get(node.id) ?? node.id, ...(next && { next }) }
  }
  return { ...graph, nodes: graph.nodes.map(renamed) }
}

/** The person's graph as if they had not asked yet, and what they ask. */
export function liftQuestions(
  base: WorkflowGraph,
  mine: WorkflowGraph,
  theirs: WorkflowGraph,
): { graph: WorkflowGraph; questions: AddedQuestion[] } {
  const ways = workflowGraphConnections(mine)
  const questions = mine.nodes.flatMap((node): AddedQuestion[] => {
    if (!isAgentNode(node)) return []
    const [question, agent] = [findNode(mine, node.next), findNode(theirs, node.id)]
    const isKnown = [base, theirs].some((graph) => findNode(graph, node.next))
    // A step that somebody else has deleted stays as it is, with its question.
    const isLifted = isReviewNode(question) && !isKnown && isAgentNode(agent)
    // To a question leads one way. Any other review is a step that somebody else has deleted.
    const isQuestion = ways.filter(({ target }) => target === node.next).length === 1
    return isLifted && isQuestion ? [{ agentId: node.id, question }] : []
  })
  const lifted = new Map(questions.map(({ question }) => [question.id, question]))
  const nodes = mine.nodes
    .filter(({ id }) => !lifted.has(id))
    .map((node) => {
      const question = isAgentNode(node) && lifted.get(node.next ?? '')
      return question ? { ...node, next: question.choices[0]?.to } : node
    })
  return { graph: { ...mine, nodes }, questions }
}

/** Asks again behind the same steps, wherever these lead by now. */
export const putQuestions = (
  graph: WorkflowGraph,
  questions: readonly AddedQuestion[],
): WorkflowGraph =>
  questions.reduce((before, { agentId, question }) => {
    const place = before.nodes.findIndex(({ id }) => id === agentId)
    const agent = before.nodes[place]
    if (!isAgentNode(agent)) return before
    const to = agent.next
    const choices = question.choices.map((choice) => (to ? { ...choice, to } : choice))
    const asking = [
      { ...agent, next: question.id },
      { ...question, choices },
    ]
    return { ...before, nodes: before.nodes.toSpliced(place, 1, ...asking) }
  }, graph)
