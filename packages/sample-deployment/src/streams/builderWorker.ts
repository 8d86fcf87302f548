import { isoTime, SECOND, type DeploymentClock } from '../clock.ts'
import {
  createAgent,
  createDraft,
  defaultCapabilities,
  hashOf,
  selectorOf,
  validateDraft,
  type Agent,
} from '../data/agents.ts'
import type { BuilderChat, BuilderStore } from '../data/builder.ts'
import { newId } from '../ids.ts'

const MAX_TEXT = 16_000

interface Workshop {
  builder: BuilderStore
  agents: Agent[]
  clock: DeploymentClock
}

/** How the worker speaks in a chat while it is at one job. */
interface Voice {
  status(status: string): void
  say(kind: 'preamble' | 'final', text: string): void
  use(operation: string, state: 'started' | 'completed', agent: Agent): void
  tell(type: string, payload: Record<string, unknown>): void
}

/** The agent that edits agents: it takes up every message and changes a real draft by it. */
export function startBuilderWorker({ builder, agents, clock }: Workshop) {
  const stopped = new Set<string>()

  /** Goes on after each wait that the job asks for, unless a person has stopped it. */
  function goOn(chat: BuilderChat, jobId: string, job: Generator<number>, voice: Voice) {
    if (chat.status === 'archived') return
    if (stopped.delete(jobId)) return voice.status('stopped')
    const wait = job.next()
    if (!wait.done) clock.after(wait.value, () => goOn(chat, jobId, job, voice))
  }

  builder.onEvent((chat, { type, payload, job_id }) => {
    if (type !== 'job_status' || !job_id) return
    if (payload['status'] === 'stop_requested') stopped.add(job_id)
    if (payload['status'] !== 'queued') return
    const wish = builder.messages(chat.chat_id).findLast(({ role }) => role === 'user')
    const voice = voiceIn(chat, job_id, builder, clock)
    // The message is heard everywhere before the first answer to it.
    const job = fulfil(wish?.content ?? '', agents, voice)
    clock.after(SECOND / 2, () => goOn(chat, job_id, job, voice))
  })
}

/** One job, with the milliseconds to wait between its steps. Words in the wish choose how it goes. */
function* fulfil(wish: string, agents: Agent[], voice: Voice): Generator<number> {
  voice.status('running')
  yield SECOND
  if (/\bfail/i.test(wish)) {
    const message = 'The model provider does not answer. Try again in a moment.'
    voice.tell('error', { code: 'provider_unavailable', message, retryable: true })
    return voice.status('failed')
  }

  const named = agents.find(({ name }) => wish.toLowerCase().includes(name.toLowerCase()))
  const isNew = !named || /\bcreate\b/i.test(wish)
  const agent = isNew ? newAgent(agents) : named
  voice.say('preamble', isNew ? 'I start a draft for it.' : `I read what ${agent.name} does now.`)
  voice.use('read_agent', 'started', agent)
  yield SECOND
  voice.use('read_agent', 'completed', agent)

  voice.use('update_agent', 'started', agent)
  yield 2 * SECOND
  const draft = (agent.draft ??= createDraft(agent, 'edit'))
  const before = draft.instructions || null
  draft.instructions = [before, wish].filter(Boolean).join('\n\n').slice(0, MAX_TEXT)
  draft.content_hash = hashOf(draft)
  draft.draft_version += 1
  const valid = validateDraft(draft)
  voice.use('update_agent', 'completed', agent)

  const subject = { selector: selectorOf(agent), draft_version: draft.draft_version }
  voice.tell('draft_diff', {
    change_set_id: newId(),
    ...subject,
    operation: isNew ? 'create' : 'edit',
    changes: [{ field: 'instructions', before, after: draft.instructions }],
  })
  const errors = draft.validation_errors.map(({ code, message }) => ({ code, message }))
  voice.tell('validation', { ...subject, valid, errors })
  yield SECOND
  voice.say(
    'final',
    `The draft of **${agent.name}** now says so:\n\n> ${wish}\n\nReview it on the right and commit it when it reads well.`,
  )
  voice.status('succeeded')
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
  const agent = { ...createAgent(content, null), launchable: false }
  agent.draft = createDraft(agent, 'create')
  agents.unshift(agent)
  return agent
}

function voiceIn(
  chat: BuilderChat,
  jobId: string,
  builder: BuilderStore,
  clock: DeploymentClock,
): Voice {
  const tell: Voice['tell'] = (type, payload) => void builder.append(chat, type, payload, jobId)
  return {
    tell,
    status: (status) =>
      tell('job_status', {
        status,
        invocation: 'user',
        parent_job_id: null,
        terminal_at: status === 'running' ? null : isoTime(clock.now()),
      }),
    say(kind, text) {
      const segment_id = newId()
      const chunks = text.match(/(\s*\S+\s*){1,5}/g) ?? []
      chunks.forEach((chunk, index) => tell('assistant_chunk', { segment_id, index, text: chunk }))
      tell('assistant_segment', { segment_id, kind, state: 'completed' })
      if (kind === 'final') builder.say(chat, 'builder', text)
    },
    use: (operation, state, agent) =>
      tell('tool_activity', {
        call_id: `${operation} ${agent.definition_id}`,
        operation,
        state,
        subject: agent.name,
        code: null,
        summary: null,
        resolves: state === 'completed',
      }),
  }
}
