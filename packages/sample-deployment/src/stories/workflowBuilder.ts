/*
 * Plays the builder of workflows: it reads the current draft, shapes it by matching words in the
 * wish, writes it back and tells which steps it has and what is still open. An empty draft gets a
 * collecting and a writing step; one that has steps keeps them and takes the wish as a change. The
 * shaping functions return new graphs and leave the given one alone, so the draft changes only
 * through write.
 */
import { SECOND } from '../clock.ts'
import type { WorkflowGraph } from '../data/workflowGraph.ts'
import { chooseStory, type Story, type StoryAgent } from './agent.ts'

/** What the builder of workflows can do besides what every agent can. */
export interface WorkflowBuilderAgent extends StoryAgent {
  draft(): WorkflowGraph
  runTool(operation: string): Promise<void>
  write(graph: WorkflowGraph): void
  /** Says what is still wrong with the draft. */
  check(): readonly string[]
}

const DAYS = ['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday', 'sunday']

type Trigger = WorkflowGraph['trigger']

/** When a wish says that the workflow should start; null when it doesn't. */
function triggerOf(wish: string, id: string, timezone: string): Trigger | null {
  // Checked first, so a wish that names a webhook and a weekday gets the webhook.
  if (/webhook|another program/i.test(wish)) return { id, type: 'webhook' }
  const recurring = (recurrence: Record<string, unknown>): Trigger => ({
    id,
    type: 'schedule',
    cadence: { kind: 'recurring', timezone, recurrence },
  })
  // The hour is the number after "at", or 8 without one, and the minute is always 0.
  const time = { hour: Number(/at (\d{1,2})/i.exec(wish)?.[1] ?? 8), minute: 0 }
  // Weekdays count from Monday as 0: "every Tuesday and Friday at 9" gives weekdays [1, 4] and
  // hour 9.
  const weekdays = DAYS.flatMap((day, index) => (wish.toLowerCase().includes(day) ? [index] : []))
  // Named days go before the general words, so "weekly on Friday" means [4] and not the Monday
  // that the next line takes.
  if (weekdays.length > 0) return recurring({ type: 'weekly', weekdays, ...time })
  if (/weekly|every week/i.test(wish)) return recurring({ type: 'weekly', weekdays: [0], ...time })
  return /daily|every day|every morning/i.test(wish) ? recurring({ type: 'daily', ...time }) : null
}

/**
 * The step may only read, within the person's own space, and every other capability is off. The
 * caller has to pass the id of an existing step as next.
 */
const agentStep = (id: string, label: string, instructions: string, next: string) => ({
  id,
  label,
  type: 'agent' as const,
  agent: {
    instructions,
    capabilities: {
      loomwell: 'read_only' as const,
      history: false,
      web_search: false,
      external_image_search: false,
      google: false,
      microsoft: false,
      pdf: false,
      notifications: false,
      schedules: false,
      analysis: false,
    },
    scope: { spaces: ['~'] },
  },
  next,
})

/**
 * Puts a person's approval before the first end step: collect, write, done becomes collect, write,
 * review, done. Without an end step, or with a review already there, the graph comes back as it
 * is, so asking twice adds no second review.
 */
function withReview(graph: WorkflowGraph): WorkflowGraph {
  const end = graph.nodes.findIndex(({ type }) => type === 'end')
  const last = graph.nodes[end]
  if (!last || graph.nodes.some(({ id }) => id === 'review')) return graph
  const review = {
    id: 'review',
    label: 'Read it first',
    type: 'human_review' as const,
    question: 'May this go out?',
    choices: [{ value: 'yes', label: 'Yes', to: last.id }],
  }
  // Each agent step that led to the end now leads to the review, whose only choice leads on to the
  // end. Steps of other types keep their targets.
  const nodes = graph.nodes.map((node) =>
    node.type === 'agent' && node.next === last.id ? { ...node, next: review.id } : node,
  )
  // Mapping kept the length of the list, so the index found above still points at the end step.
  return { ...graph, nodes: nodes.toSpliced(end, 0, review) }
}

const wantsReview = /review|approve|read it|ask me/i

/** Changes a draft as somebody wishes, or begins it. */
function shapeWorkflow(graph: WorkflowGraph, wish: string, timezone: string): WorkflowGraph {
  // A wish that says nothing about the start keeps the trigger, and a new trigger keeps the old
  // id.
  const trigger = triggerOf(wish, graph.trigger.id, timezone) ?? graph.trigger
  if (graph.nodes.length === 0) {
    // Unless it is about a report, the workflow is named after the wish up to its first full stop
    // or comma: "Sort my mail, then file it" becomes "Sort my mail". The name is cut to 60
    // characters below.
    const name = /report|tell/i.test(wish) ? 'Weekly report' : wish.split(/[.,]/, 1).join()
    const nodes = [
      agentStep('collect', 'Collect what is new', wish, 'write'),
      agentStep('write', 'Write it down', 'Write half a page about what was collected.', 'done'),
      { id: 'done', label: 'Done', type: 'end' as const, outcome: 'completed' },
    ]
    const begun = { ...graph, name: name.slice(0, 60).trim(), trigger, nodes }
    return wantsReview.test(wish) ? withReview(begun) : begun
  }
  // A wish for a review changes the trigger and adds the step, but its words don't reach the
  // instructions of any agent.
  if (wantsReview.test(wish)) return withReview({ ...graph, trigger })
  // Any other wish is added to the instructions of the first agent step, below what is there.
  // Without an agent step the index is -1, and only the trigger can change.
  const first = graph.nodes.findIndex(({ type }) => type === 'agent')
  const nodes = graph.nodes.map((node, index) =>
    index === first && node.type === 'agent'
      ? {
          ...node,
          agent: { ...node.agent, instructions: `${node.agent.instructions}\n\n${wish}` },
        }
      : node,
  )
  return { ...graph, trigger, nodes }
}

/**
 * The order matters: the draft has to be written before check is asked, or the issues would belong
 * to the draft as it was.
 */
const buildWorkflow: Story<WorkflowBuilderAgent> = async (builder) => {
  await builder.runTool('read_workflow')
  await builder.runTool('update_workflow_draft')
  const graph = shapeWorkflow(builder.draft(), builder.task, builder.user.timezone ?? 'UTC')
  builder.write(graph)
  await builder.runTool('validate_workflow_draft')
  const issues = builder.check()
  await builder.pause(SECOND)
  const steps = graph.nodes.map(({ id, label }) => `- ${label ?? id}`).join('\n')
  const open = issues.length > 0 ? `\n\nThis is still open:\n\n- ${issues.join('\n- ')}` : ''
  await builder.say(
    `Done. **${graph.name}** has these steps now:\n\n${steps}${open}\n\nLook at them on the left, and save the changes when they are right.`,
  )
}

export const workflowStoryFor = (wish: string): Story<WorkflowBuilderAgent> =>
  chooseStory<WorkflowBuilderAgent>(
    [
      {
        word: /\bfail/i,
        name: 'fail',
        does: 'breaks off with an error',
        tell: (agent) => agent.fail('provider_error', 'The model provider does not answer.'),
      },
    ],
    wish,
    buildWorkflow,
  )
