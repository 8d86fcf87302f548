import type { ChatStreamCallbacks } from '@renderer/services/chatStream'
import { normalizeChatStreamEvent } from '@renderer/services/chatStream/events'
import { advanceTurn } from '@renderer/services/chatStream/turn/reducer'
import { initialTurnState, type TurnInput } from '@renderer/services/chatStream/turn/state'
import type { TurnRunner } from '@renderer/services/chatStream/turn/step'

const DELTAS = 5000
const ANSWER_BYTES = 200 * 1024
const ACTIVITIES = 300
/** The deltas at either end over which the cost is averaged. */
const SAMPLE = 500

export interface ChatStreamFigures {
  /** The cost of a delta, in ms, while the answer is short. */
  atTheBeginning: number
  /** The same when 200 KB are there; it must not have grown. */
  atTheEnd: number
}

/** Folds a long answer, message by message, as a window does; `callbacks` may fold it further. */
export function measureChatStream(callbacks: ChatStreamCallbacks = {}): ChatStreamFigures {
  const setup = { requestId: 'turn', originalConversationId: 'C' }
  const attach = { activeTurnId: 'T', resumeFromSeq: 0 }
  let state = initialTurnState('C', attach)
  const fold = (input: TurnInput) => {
    const step = advanceTurn(state, input, setup, 0)
    state = step.state
    for (const effect of step.effects) effect(idleRunner, callbacks)
  }
  const costs = [...messagesOfAnswer()].map((messages) => {
    const start = performance.now()
    for (const text of messages) {
      fold({ type: 'received', event: normalizeChatStreamEvent(JSON.parse(text)) })
    }
    return performance.now() - start
  })
  if (state.protocolState.streamedAnswerText.length < ANSWER_BYTES) {
    throw new Error('The answer was not folded whole.')
  }
  return { atTheBeginning: mean(costs.slice(0, SAMPLE)), atTheEnd: mean(costs.slice(-SAMPLE)) }
}

const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length

const idle = () => undefined
const idleRunner: TurnRunner = {
  connect: idle,
  disconnect: idle,
  authenticate: idle,
  replaceToken: idle,
  sendTurnCommand: idle,
  send: idle,
  wait: idle,
  stopWaiting: idle,
  waitToReconnect: idle,
  stopReconnecting: idle,
  read: idle,
  hydrate: idle,
  offerNotice: idle,
  loadPreambles: idle,
  publishControls: idle,
  endControls: idle,
  resolve: idle,
  reject: idle,
}

/** The messages that come with each delta: the delta, and now and then an activity before it. */
function* messagesOfAnswer(): Generator<string[]> {
  const delta = 'A word '.padEnd(Math.ceil(ANSWER_BYTES / DELTAS), 'and more ')
  let activities = 0
  for (let index = 0; index < DELTAS; index += 1) {
    const messages: string[] = []
    if (index >= (activities * DELTAS) / ACTIVITIES) {
      activities += 1
      const path = `Plan ${activities}.md`
      messages.push(message('activity', activities, { message: `Read ${path}`, path }))
    }
    const preview = {
      delta,
      preview_id: 'P',
      preview_offset: index * delta.length,
      preview_after_seq: 0,
    }
    yield [...messages, message('answer_delta', -1, preview)]
  }
}

const message = (event_type: string, seq: number, payload: object) =>
  JSON.stringify({
    type: 'chat.event',
    event_type,
    delivery: 'live',
    event_id: `${event_type}-${seq}`,
    conversation_id: 'C',
    turn_id: 'T',
    conversation_seq: seq,
    turn_seq: seq,
    payload,
  })
