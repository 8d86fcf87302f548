import {
  conversationMessagesForUi,
  createLiveTurn,
  createLiveTurnState,
} from '@renderer/features/transcript'
import type {
  ChatConversation,
  ChatConversationMessage,
} from '@renderer/services/loomwell/chatConversation'
import { systemClock } from '@shared/time/clock'
import { measureChatStream, type ChatStreamFigures } from './chatStream'

const TURNS = 500
const ACTIVITIES_PER_TURN = 20
const CITATIONS_PER_TURN = 5
const ROUNDS = 11

/** How long it takes, in ms, to turn a stored conversation of 1,000 messages into a transcript. */
export function measureTranscript(): number {
  // As it comes from a deployment: records that are put together from others are slower to read.
  const conversation = JSON.parse(JSON.stringify(longConversation())) as ChatConversation
  const times = Array.from({ length: ROUNDS }, () => {
    const start = performance.now()
    const messages = conversationMessagesForUi(conversation)
    const time = performance.now() - start
    if (messages.length !== 2 * TURNS) throw new Error('The transcript is not whole.')
    return time
  })
  return median(times)
}

/** A single round says more about what else the machine was doing. */
const median = (times: number[]) => times.sort((a, b) => a - b)[ROUNDS >> 1] ?? 0

const PARAGRAPH =
  'The date holds if the EU plug passes its safety test. Ines has the certificate, Tomás settles the reseller prices and Maria takes the photos [cite:a1b2c3d4e5].\n\n'

export function longConversation(): ChatConversation {
  return {
    id: 'C',
    title: 'Launch',
    updated_at: '2026-01-05T09:00:00Z',
    messages: Array.from({ length: TURNS }, (_, turn) => turnMessages(turn)).flat(),
  }
}

const turnMessages = (turn: number): ChatConversationMessage[] => [
  { id: `question-${turn}`, role: 'user', content: `What is still open for step ${turn}?` },
  {
    id: `answer-${turn}`,
    role: 'assistant',
    content: `## Step ${turn}\n\n${PARAGRAPH.repeat(10)}`,
    completion_status: 'succeeded',
    activities: Array.from({ length: ACTIVITIES_PER_TURN }, (_, index) => activity(turn, index)),
    citations: Array.from({ length: CITATIONS_PER_TURN }, (_, index) => citation(index)),
  },
]

const KINDS = [
  (name: string) => ({ type: 'file_read', message: `Read ${name}`, filename: name }),
  (name: string) => ({ type: 'search', tool: 'searchDocuments', message: `Searched for ${name}` }),
  (name: string) => ({ type: 'tool_call', tool: 'listDirectory', message: `Searching ${name}` }),
  (name: string) => ({ type: 'file_change', action: 'edited', filename: name }),
]

function activity(turn: number, index: number) {
  const name = `Plan ${turn}-${index}.md`
  const operation_id = `operation-${turn}-${index}`
  return { ...KINDS[index % KINDS.length]?.(name), path: `workspace/Launch/${name}`, operation_id }
}

const citation = (index: number) => ({
  type: 'loomwell_document',
  index: index + 1,
  reference_id: `a1b2c3d4e${index}`,
  document: {
    id: `document-${index}`,
    path: `workspace/Launch/Plan ${index}.md`,
    title: `Plan ${index}`,
  },
  locator: { quote: PARAGRAPH, line_start: 3, line_end: 5 },
})

/** What following an answer costs when each delta is painted at once, as on a quick display. */
export function measureLiveTurn(): ChatStreamFigures {
  let paint = () => {}
  const { callbacks } = createLiveTurn(TURN, {
    clock: systemClock,
    nextFrame(run) {
      paint = run
      return () => undefined
    },
    isCurrent: () => true,
    show: () => undefined,
  })
  return measureChatStream({
    ...callbacks,
    onDelta(delta, meta) {
      callbacks.onDelta(delta, meta)
      paint()
    },
  })
}

const TURN = createLiveTurnState({ answerId: 'pending', scene: 'portfolio', startedAtMs: 0 })
