import { isoTime, type DeploymentClock } from '../clock.ts'
import { newId, stableId } from '../ids.ts'
import type { Workflow } from './workflows.ts'

interface BuilderMessage {
  id: string
  sequence: number
  role: 'user' | 'builder'
  content: string
  created_at: string
}

/** One numbered step of the conversation about a workflow. */
interface WorkflowBuilderEvent {
  v: 1
  id: string
  seq: number
  workflow_id: string
  chat_id: string
  job_id: string | null
  type: string
  payload: Record<string, unknown>
  at: string
}

/** What people and the Builder say about a workflow, and what the Builder does. There is one for each. */
interface Conversation {
  messages: BuilderMessage[]
  /** Rises for ever, also when the conversation is cleared. */
  last_message_seq: number
  events: WorkflowBuilderEvent[]
}

export const isActiveJob = (status: unknown) =>
  ['queued', 'running', 'stop_requested'].includes(String(status))

type Listener = (workflow: Workflow, event: WorkflowBuilderEvent) => void

export interface WorkflowBuilderStore {
  of(workflow: Workflow): Conversation
  /** How far the conversation is, as its owner gets it. */
  record(workflow: Workflow): Record<string, unknown>
  /** The newest one, be it over or not. */
  lastJob(workflow: Workflow): WorkflowBuilderEvent | undefined
  say(workflow: Workflow, role: BuilderMessage['role'], content: string): BuilderMessage
  append(
    workflow: Workflow,
    type: string,
    payload: Record<string, unknown>,
    jobId?: string | null,
  ): WorkflowBuilderEvent
  /** How many of the next events no socket tells, and how many it tells twice. */
  untold: number
  repeated: number
  onEvent(listener: Listener): () => void
}

export function createWorkflowBuilderStore(clock: DeploymentClock): WorkflowBuilderStore {
  const conversations = new WeakMap<Workflow, Conversation>()
  const listeners = new Set<Listener>()
  const now = () => isoTime(clock.now())

  const store: WorkflowBuilderStore = {
    untold: 0,
    repeated: 0,
    of(workflow) {
      const known = conversations.get(workflow) ?? { messages: [], last_message_seq: 0, events: [] }
      conversations.set(workflow, known)
      return known
    },
    record(workflow) {
      const { events, last_message_seq } = store.of(workflow)
      const status = store.lastJob(workflow)?.payload['status']
      return {
        last_message_seq,
        last_event_seq: events.length,
        active_job_status: isActiveJob(status) ? status : null,
      }
    },
    lastJob: (workflow) => store.of(workflow).events.findLast(({ type }) => type === 'job_status'),
    say(workflow, role, content) {
      const conversation = store.of(workflow)
      conversation.last_message_seq += 1
      const sequence = conversation.last_message_seq
      const message = { id: newId(), sequence, role, content, created_at: now() }
      conversation.messages.push(message)
      return message
    },
    append(workflow, type, payload, job_id = null) {
      const { events } = store.of(workflow)
      const event: WorkflowBuilderEvent = {
        v: 1,
        id: newId(),
        seq: events.length + 1,
        workflow_id: workflow.id,
        chat_id: stableId(`builder ${workflow.id}`),
        job_id,
        type,
        payload,
        at: now(),
      }
      events.push(event)
      listeners.forEach((listener) => listener(workflow, event))
      return event
    },
    onEvent(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
  return store
}
