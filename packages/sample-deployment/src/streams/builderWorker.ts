/*
 * Runs a story for every queued job of a builder chat and gives that story the tools to edit
 * agents. The event listener starts and stops jobs, `work` plays one from first to last status,
 * and `createBuilder` adds finding an agent, running a tool on it and revising its draft. The
 * edits go to the agents in the world's data, not to copies, so they outlast the job.
 */
import { SECOND } from '../clock.ts'
import {
  createAgent as createDefinition,
  createDraft,
  defaultCapabilities,
  reviseDraft,
  selectorOf,
  type Agent,
} from '../data/agents.ts'
import type { BuilderChat } from '../data/builder.ts'
import { newId } from '../ids.ts'
import type { StoryAgent } from '../stories/agent.ts'
import { builderStoryFor, type BuilderAgent } from '../stories/builder.ts'
import { createAgent } from '../stories/createAgent.ts'
import type { World } from '../world.ts'
import { createBuilderStage, type BuilderStage } from './builderStage.ts'

const MAX_TEXT = 16_000

/** The agent that edits agents: it takes up every message and changes a real draft by it. */
export function startBuilderWorker(world: Pick<World, 'clock' | 'data' | 'settings'>) {
  const { agents, builder, person } = world.data
  // Keyed by job id for stop requests; the chat is kept beside the stopper so that a change of the
  // chat can find its jobs.
  const jobs = new Map<string, { chat: BuilderChat; stopper: AbortController }>()

  async function work(chat: BuilderChat, jobId: string) {
    const stopper = new AbortController()
    jobs.set(jobId, { chat, stopper })
    // The newest message of the user is the task. A chat without one gives an empty task.
    const task =
      builder.messages(chat.chat_id).findLast(({ role }) => role === 'user')?.content ?? ''
    const stage = createBuilderStage(chat, jobId, world)
    const engagement = { task, user: person(chat.owner_id), stopped: stopper.signal }
    const { agent, play } = createAgent(stage, engagement, world)
    const { outcome } = await play(async () => {
      stage.status('running')
      await agent.pause(SECOND)
      await builderStoryFor(task)(createBuilder(agent, stage, agents))
    })
    jobs.delete(jobId)
    // A chat that is no longer active gets no closing status for its job.
    if (chat.status === 'active') stage.status(outcome)
  }

  builder.onEvent((chat, { type, payload, job_id }) => {
    if (type === 'chat_status') {
      // Any change of the chat's status stops all of its jobs, whatever the new status is.
      for (const job of jobs.values()) if (job.chat === chat) job.stopper.abort()
    }
    if (type !== 'job_status' || !job_id) return
    if (payload['status'] === 'queued') void work(chat, job_id)
    // A request for a job that has ended already finds nothing and is passed over.
    if (payload['status'] === 'stop_requested') jobs.get(job_id)?.stopper.abort()
  })
}

function createBuilder(agent: StoryAgent, { tell }: BuilderStage, agents: Agent[]): BuilderAgent {
  return {
    ...agent,
    subject() {
      // Takes the first agent in the list whose name occurs in the task, whatever the case.
      // “Create” as a word of its own overrules the match, so “Create one like Scout” makes a new
      // agent even if there is a Scout.
      const named = agents.find(({ name }) => agent.task.toLowerCase().includes(name.toLowerCase()))
      return named && !/\bcreate\b/i.test(agent.task)
        ? { agent: named, isNew: false }
        : { agent: newAgent(agents), isNew: true }
    },
    async runTool(tool, { definition_id, name }) {
      // The start and the end of the call are told with the same id, which lets them be shown as
      // one.
      const operation_id = `${tool} ${definition_id}`
      const activity = { activity: 'tool', message: name, tool, subject: name, operation_id }
      agent.show(activity)
      await agent.pause(SECOND)
      await agent.call(activity)
    },
    revise(edited, wish, isNew) {
      // Read before the draft is revised, as the diff needs the old text. An open draft goes
      // before the agent itself, and empty instructions become null.
      const before = (edited.draft ?? edited).instructions || null
      // The wish is added below the old text, and what goes beyond the limit is cut from the end.
      // With 15,990 characters before it, the blank line takes 2 and only 8 characters of the wish
      // remain.
      const instructions = [before, wish].filter(Boolean).join('\n\n').slice(0, MAX_TEXT)
      const draft = reviseDraft(edited, { instructions })
      const valid = draft.validation_status === 'valid'
      const subject = { selector: selectorOf(edited), draft_version: draft.draft_version }
      // The diff and the validation after it name the same selector and draft version, so that
      // they can be matched.
      tell('draft_diff', {
        change_set_id: newId(),
        ...subject,
        operation: isNew ? 'create' : 'edit',
        changes: [{ field: 'instructions', before, after: draft.instructions }],
      })
      const errors = draft.validation_errors.map(({ code, message }) => ({ code, message }))
      tell('validation', { ...subject, valid, errors })
    },
  }
}

function newAgent(agents: Agent[]): Agent {
  const content = {
    name: 'New agent',
    description: 'Made in a chat with the Agent Builder.',
    instructions: '',
    model_policy: { mode: 'inherit_default' as const },
    thinking_policy: { mode: 'inherit' as const },
    capabilities: defaultCapabilities,
    mcp_connector_ids: [],
  }
  // Not launchable, since so far it has only a draft with empty instructions.
  const agent = { ...createDefinition(content, null), launchable: false }
  agent.draft = createDraft(agent, 'create')
  // Put at the front of the shared list, so a later search by name meets it first.
  agents.unshift(agent)
  return agent
}
