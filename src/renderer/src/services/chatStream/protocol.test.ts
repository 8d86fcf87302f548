/*
 * Plays wire frames through normalization and the turn protocol, then checks where the numbering
 * stands and which actions came out. Most tables give a starting position such as "7/3", some
 * frames, and the expected position and actions in short text form. Frames run in order and each
 * one starts from the state that the one before it left, so a row can show how an earlier event
 * changes the meaning of a later one. The cases cover counting and gaps, live previews, reasoning,
 * attempt resets and what the single event types mean.
 */
import { expect, it } from 'vitest'
import { normalizeChatStreamEvent } from './events'
import { advanceOnChatStreamEvent, advancePastGap } from './protocol'
import {
  initialChatTurnProtocolState,
  type ChatStreamAction,
  type ChatTurnProtocolState,
} from './protocolState'

type Frame = Record<string, unknown>

/** A chat event of turn T in conversation C, at conversation and turn numbers such as "8/4". */
const chatEvent = (type: string, at: string, payload: Frame = {}, envelope: Frame = {}): Frame => {
  // "8/4" gives conversation number 8 and turn number 4. Live deltas use "-1/-1", which takes no
  // place in either numbering.
  const [conversation_seq, turn_seq] = at.split('/').map(Number)
  return {
    type: 'chat.event',
    event_type: type,
    delivery: 'live',
    event_id: `event-${at}`,
    conversation_id: 'C',
    turn_id: 'T',
    conversation_seq,
    turn_seq,
    payload,
    ...envelope,
  }
}
const answer = (at: string, delta: string, envelope?: Frame) =>
  chatEvent('answer_delta', at, { delta }, envelope)
/**
 * The offset counts UTF-8 bytes, not characters: "Hé" fills bytes 0 to 2, so the text after it
 * starts at 3.
 */
const preview = (offset: number, delta: string, more: Frame = {}) =>
  chatEvent('answer_delta', '-1/-1', {
    delta,
    preview_id: 'P',
    preview_offset: offset,
    preview_after_seq: 0,
    ...more,
  })

/**
 * The position is that of the last event counted, so after "7/3" the next one in order is "8/4".
 * Turn T is already active, without an acknowledgement.
 */
const following = (at = '0/0'): ChatTurnProtocolState => {
  const [conversation = 0, turn = 0] = at.split('/').map(Number)
  return {
    ...initialChatTurnProtocolState('C'),
    activeTurnId: 'T',
    lastConversationSeq: conversation,
    lastTurnSeqByTurnId: new Map([['T', turn]]),
  }
}

/**
 * The first member that fits wins, so an action with both a message and a reason shows its
 * message. One with neither shows its kind alone, as "resolve-by-fetch" does.
 */
const summary = (action: ChatStreamAction): string => {
  if ('delta' in action) return `${action.kind}: ${action.delta}`
  if (action.kind === 'emit-waiting') return `${action.kind}: ${action.reason}`
  if ('message' in action) return `${action.kind}: ${action.message}`
  return 'reason' in action ? `${action.kind}: ${action.reason}` : action.kind
}

/** Plays frames one after another and tells where the numbering stands and what came out. */
function play(start: ChatTurnProtocolState, ...frames: Frame[]) {
  let state = start
  const actions: ChatStreamAction[] = []
  for (const frame of frames) {
    const event = normalizeChatStreamEvent(frame)
    // A frame that normalizes to null leaves no trace in the result, neither an action nor a
    // number.
    if (!event) continue
    const next = advanceOnChatStreamEvent(state, event, { originalConversationId: 'C' })
    state = next.state
    actions.push(...next.actions)
  }
  // The position shows the turn number of T only; what was counted for another turn has to be read
  // from the state.
  return {
    state,
    actions,
    told: actions.map(summary),
    at: `${state.lastConversationSeq}/${state.lastTurnSeqByTurnId.get('T') ?? 0}`,
  }
}

// The envelope is spread last in chatEvent, so a row can spoil one member of an otherwise complete
// event. Null means that the event never reaches the numbering: not even its conversation number
// is counted.
it.each<[string, Frame]>([
  ['a bare terminal frame', { type: 'done' }],
  ['a payload that is a list', answer('8/4', 'x', { payload: [] })],
  ['a broken number', answer('8/4', 'x', { conversation_seq: 4.5 })],
  ['no event id', answer('8/4', 'x', { event_id: undefined })],
  ['a title without a turn', chatEvent('title', '8/4', {}, { turn_id: '' })],
])('ignores %s', (_what, frame) => {
  expect(normalizeChatStreamEvent(frame)).toBeNull()
})

// The payload has a "type" of its own, which would collide with the type of the event; it comes
// out as entity_type.
it('keeps what kind of file changed beside the kind of event', () => {
  const change = { activity: 'file_change', type: 'document', message: 'Saved' }
  expect(normalizeChatStreamEvent(chatEvent('activity', '8/4', change))).toMatchObject({
    type: 'activity',
    entity_type: 'document',
  })
})

// A row holds its title, the start, the frames, the position afterwards and the actions. From 0/0,
// event 57/1 shows that the conversation stood at 56 and is applied. Event 57/2 teaches the same
// base, but turn event 1 is absent, so a replay is requested from 56/0. In the twin row a live
// delta is pending at 7/3, so 9/5 may pass over 8/4. In the row of another turn, 8/1 is dropped
// yet uses up conversation number 8, which makes 9/4 the next event.
it.each<[string, string, Frame[], string, string[]]>([
  [
    'applies the next event once',
    '7/3',
    [answer('8/4', 'a'), answer('8/4', 'a')],
    '8/4',
    ['emit-delta: a', 'drop: duplicate_conversation_seq'],
  ],
  [
    'asks again after a gap in the conversation',
    '7/3',
    [answer('9/4', 'a')],
    '7/3',
    ['request-replay: conversation_seq_gap'],
  ],
  [
    'asks again after a gap in the turn',
    '7/3',
    [answer('8/5', 'a')],
    '7/3',
    ['request-replay: turn_seq_gap'],
  ],
  [
    'learns the base of an old conversation',
    '0/0',
    [answer('57/1', 'a')],
    '57/1',
    ['emit-delta: a'],
  ],
  [
    'wants a turn from its beginning',
    '0/0',
    [answer('57/2', 'a')],
    '56/0',
    ['request-replay: turn_seq_gap'],
  ],
  [
    'takes a skipped pair for the live delta already shown',
    '7/3',
    [answer('-1/-1', 'a'), answer('9/5', 'b')],
    '9/5',
    ['emit-delta: a', 'emit-delta: b'],
  ],
  [
    'counts the events of another turn',
    '7/3',
    [
      answer('8/1', 'a', { turn_id: 'other' }),
      answer('-1/-1', 'a', { turn_id: 'other' }),
      answer('9/4', 'b'),
    ],
    '9/4',
    ['drop: mismatched_turn', 'drop: mismatched_turn', 'emit-delta: b'],
  ],
  [
    'leaves other conversations alone',
    '7/3',
    [answer('8/4', 'a', { conversation_id: 'D' })],
    '7/3',
    ['drop: mismatched_conversation'],
  ],
  [
    'hears nothing live after the end',
    '7/3',
    [chatEvent('done', '8/4', { status: 'succeeded' }), answer('-1/-1', 'a')],
    '8/4',
    ['resolve-by-fetch', 'drop: turn_settled_live_delta'],
  ],
  [
    'words a failed command',
    '7/3',
    [{ type: 'error' }],
    '7/3',
    ['stream-error: Chat stream command failed.'],
  ],
])('%s', (_rule, start, frames, at, told) => {
  expect(play(following(start), ...frames)).toMatchObject({ at, told })
})

// The second acknowledgement names no turn: the conversation moves on to E while the active turn
// stays U.
it('follows the turn that the latest acknowledgement names', () => {
  const ack = { type: 'ack', conversation_id: 'D', turn_id: 'U' }
  const { state } = play(following(), ack, { type: 'ack', conversation_id: 'E' })
  expect([state.currentConversationId, state.activeTurnId]).toEqual(['E', 'U'])
})

// Every row meets the held text "Hé", which is three bytes long. "é!" at 1 repeats the two bytes
// of é and adds "!", while "e!" at 1 contradicts them. Offset 4 would leave byte 3 unfilled, and
// offset 2 lies inside é. Such conflicts ask for a replay, but a malformed id only drops the
// delta.
it.each<[string, Frame, string]>([
  ['appends only what is new', preview(1, 'é!'), 'emit-delta: !'],
  ['refuses other bytes', preview(1, 'e!'), 'request-replay: live_preview_changed'],
  ['refuses a gap', preview(4, '!'), 'request-replay: live_preview_gap'],
  [
    'refuses another preview',
    preview(0, 'Hé', { preview_id: 'Q' }),
    'request-replay: live_preview_gap',
  ],
  ['refuses half a character', preview(2, '!'), 'request-replay: live_preview_changed'],
  [
    'refuses an id that is no text',
    preview(3, '!', { preview_id: null }),
    'drop: invalid_live_preview',
  ],
  [
    'refuses a long id',
    preview(3, '!', { preview_id: 'x'.repeat(129) }),
    'drop: invalid_live_preview',
  ],
])('follows a live preview by its bytes: %s', (_rule, frame, told) => {
  const held = play(following(), preview(0, 'Hé'))
  expect(play(held.state, frame).told).toEqual([told])
  // A preview that brings nothing new gives no action and leaves the state equal to the one
  // before.
  expect(play(held.state, preview(0, 'Hé'))).toMatchObject({ told: [], state: held.state })
})

it('starts previews anew after an attempt reset', () => {
  const after = (seq: number) => preview(0, 'New', { preview_id: 'Q', preview_after_seq: seq })
  // The reset has conversation number 40. A preview made after 39 therefore belongs to the attempt
  // that was given up, and one made after 40 to the new attempt.
  const frames = [preview(0, 'Old'), chatEvent('attempt_reset', '40/1'), after(39), after(40)]
  const { told, state } = play(following('39/0'), ...frames)
  expect(told).toEqual([
    'emit-delta: Old',
    'emit-attempt-reset: Retrying the assistant response...',
    'drop: stale_live_preview_attempt',
    'emit-delta: New',
  ])
  expect(state.streamedAnswerText).toBe('New')
})

// After "Hello", a live "lo" is new text and is appended, although the answer already ends that
// way. Only a replay is compared with that end: "lo world" adds " world", and "lo" adds nothing,
// so there is no first action.
it.each([
  ['live', 'lo', 'emit-delta: lo'],
  ['replay', 'lo world', 'emit-delta:  world'],
  ['replay', 'lo', undefined],
])('repeats no text that a %s delta %j holds already', (delivery, delta, told) => {
  const held = play(following(), answer('1/1', 'Hello'))
  expect(play(held.state, answer('2/2', delta, { delivery })).told[0]).toBe(told)
})

/**
 * Offsets count within one phase, so each phase starts at 0 whatever the others hold.
 */
const reasoning = (at: string, phase: string, offset: number, delta: string): Frame =>
  chatEvent('thinking_delta', at, {
    delta,
    reasoning_phase: phase,
    reasoning_offset: offset,
    preview_after_seq: 0,
  })

// Phase a holds "Look", so the durable "Looking" adds "ing". Phase b holds "Then", and the shorter
// durable "The" does not cover it, so a replay is requested and 2/2 stays uncounted. The joined
// text keeps the order of arrival, which puts "ing" behind "Then".
it('joins live reasoning with its durable form, phase by phase', () => {
  const { told, at, state } = play(
    following(),
    reasoning('-1/-1', 'a', 0, 'Look'),
    reasoning('-1/-1', 'b', 0, 'Then'),
    reasoning('1/1', 'a', 0, 'Looking'),
    reasoning('2/2', 'b', 0, 'The'),
  )
  expect(told).toEqual([
    'emit-thinking-delta: Look',
    'emit-thinking-delta: Then',
    'emit-thinking-delta: ing',
    'request-replay: reasoning_phase_gap',
  ])
  expect([at, state.streamedThinkingText]).toEqual(['1/1', 'LookThening'])
})

it('goes on past an event that no replay makes fit', () => {
  const context = { originalConversationId: 'C' }
  const shorter = normalizeChatStreamEvent(reasoning('8/4', 'a', 0, 'Lo'))
  const late = normalizeChatStreamEvent(answer('57/2', 'Hi'))
  if (!shorter || !late) throw new Error('These events are complete.')
  const held = play(following('7/3'), reasoning('-1/-1', 'a', 0, 'Look')).state
  // "Lo" is shorter than the "Look" already held and would ask for a replay again. Only the
  // numbers move to 8/4; text and phases stay as they were.
  const skipped = advancePastGap(held, shorter, context)
  expect(skipped.state).toEqual({
    ...held,
    lastConversationSeq: 8,
    lastTurnSeqByTurnId: new Map([['T', 4]]),
  })
  // The numbering is set to 56/1 first, so 57/2 is next and its text is applied despite the absent
  // turn event 1.
  const applied = advancePastGap(following(), late, context)
  expect(applied.actions.map(summary)).toEqual(['emit-delta: Hi'])
  expect(applied.state.lastConversationSeq).toBe(57)
})

// In the first row the repeated " check" is cut and " the file" remains, with its leading space.
// The second row has no overlap, so the whole delta is added.
it.each<[string, string, string]>([
  ['Let me check ', ' check the file', ' the file'],
  ['Let me check', 'Next', 'Next'],
])('joins older reasoning %j and %j without repeating its end', (held, delta, added) => {
  const thinking = (at: string, text: string) => chatEvent('thinking_delta', at, { delta: text })
  const { told } = play(following(), thinking('1/1', held), thinking('2/2', delta))
  expect(told[1]).toBe(`emit-thinking-delta: ${added}`)
  // What was thought for an answer that begins anew is gone.
  const anew = [thinking('1/1', held), chatEvent('attempt_reset', '2/2'), thinking('3/3', delta)]
  // Index 2 is the delta after the reset. It comes out whole, even where its start would have
  // overlapped the earlier reasoning.
  expect(play(following(), ...anew).told[2]).toBe(`emit-thinking-delta: ${delta}`)
})

// Some rows pin down easily lost rules. The event type outranks the payload, so "cancelled" stays
// cancelled with a status of "succeeded". A message id that is a number becomes null, and a
// proposal id is trimmed. "constructor" is a name that plain objects inherit, so a bare lookup by
// type would find something for it.
it.each<[string, Frame, unknown[]]>([
  ['delegation_wait', {}, [{ kind: 'emit-waiting', reason: 'subagent' }]],
  ['error', { message: 'No' }, [{ kind: 'emit-error', message: 'No' }]],
  ['error', { message: 'subagent_wait' }, []],
  [
    'attempt_reset',
    { reason: 'guard_correction', attempt: 2 },
    [{ kind: 'emit-attempt-reset', message: 'Revising answer…', attempt: 2 }],
  ],
  [
    'warning',
    { message: 'Soon', turns_remaining: 3 },
    [{ kind: 'emit-warning', warning: { message: 'Soon', turnsRemaining: 3 } }],
  ],
  [
    'approval_decision',
    { proposal_id: ' p1 ', state: 'denied' },
    [{ kind: 'emit-approval-requested', proposalId: 'p1', meta: { approvalState: 'denied' } }],
  ],
  [
    'response_validation',
    { phase: 'citation_repair' },
    [
      {
        kind: 'emit-activity',
        activity: {
          message: 'Checking citations',
          activity: 'tool_call',
          tool: 'responseValidation',
        },
      },
    ],
  ],
  [
    'done',
    { assistant_message_id: 42, status: 'succeeded' },
    [{ kind: 'resolve-by-fetch', terminalStatus: 'succeeded', assistantMessageId: null }],
  ],
  [
    'cancelled',
    { status: 'succeeded' },
    [{ kind: 'resolve-by-fetch', terminalStatus: 'cancelled' }],
  ],
  ['done', { conversation: { id: 'C' } }, [{ kind: 'resolve-with', conversation: { id: 'C' } }]],
  ['constructor', {}, []],
])('tells what "%s" %j means, and counts it', (type, payload, actions) => {
  // The event is next after 7/3, so it must be counted even if it leads to no action.
  const result = play(following('7/3'), chatEvent(type, '8/4', payload))
  expect(result.at).toBe('8/4')
  expect(result.actions).toMatchObject(actions)
  expect(result.actions).toHaveLength(actions.length)
})

// A count given as text becomes null, and so does the absent path. The fractional year is left out
// of the calendar target, and the unknown member does not get through.
it('describes an activity with the members that its event holds', () => {
  const { actions } = play(
    following(),
    chatEvent('activity', '1/1', {
      message: 'Reading the calendar',
      tool: 'calendar',
      count: '3',
      calendar_target: { kind: 'range', year: 2024.5, start: '2024-01-01' },
      label: 'Work',
      unheard: 'of',
    }),
  )
  const [action] = actions
  if (action?.kind !== 'emit-activity') throw new Error('An activity was expected.')
  expect(action.activity).toMatchObject({
    tool: 'calendar',
    count: null,
    path: null,
    label: 'Work',
    calendar_target: { kind: 'range', start: '2024-01-01' },
  })
  expect(action.activity).not.toHaveProperty('spreadsheet_id')
  expect(action.activity).not.toHaveProperty('unheard')
  expect(action.activity.calendar_target).not.toHaveProperty('year')
})
