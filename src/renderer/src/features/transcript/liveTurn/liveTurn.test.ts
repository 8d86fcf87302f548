/*
 * Drives a live turn through its stream callbacks and checks the message that comes out. The
 * helper liveTurn() holds a requested frame instead of running it, and message() runs that frame
 * before it looks, so work(), ids(), text() and status() see what was reported up to then, until
 * the turn is left. The tests follow rounds and attempts, the order and identity of work items,
 * late or repeated reports, waits and proposals, and text that must stay hidden. Only waitOfStatus
 * is tested without a turn.
 */
import { createTestClock } from '@shared/testing/testClock'
import { expect, test } from 'vitest'
import type { ChatStreamActivity, ChatStreamEventMeta } from '@renderer/services/chatStream'
import { liveActivityRows } from '../activities/activityRows'
import type { LiveActivity } from '../activities/liveActivity'
import type { LiveAnswer } from '../chatMessage'
import { cleanText } from '../streamedText'
import { answerText } from '../transcript'
import { createLiveTurn } from './createLiveTurn'
import { createLiveTurnState } from './liveTurnState'
import { appendSteeringWork } from './liveWork'
import { waitOfStatus } from './waits'

/**
 * With turnSeq null a report carries no place in the order of events; propose() fills one in where
 * a test is about order.
 */
const META: ChatStreamEventMeta = {
  eventId: null,
  conversationId: 'C',
  turnId: 'T',
  conversationSeq: null,
  turnSeq: null,
  delivery: 'live',
}
const TURN = createLiveTurnState({ answerId: 'answer', scene: 'portfolio', startedAtMs: 1000 })
const CONFIRMED = { kind: 'assistant_text', display_state: 'preamble' }

/** A turn whose answer is painted whenever a test looks at it. */
function liveTurn() {
  let shown: LiveAnswer | null = null
  let frame: (() => void) | null = null
  let frames = 0
  let isCurrent = true
  const { answer, callbacks, change } = createLiveTurn(TURN, {
    clock: createTestClock(),
    nextFrame(run) {
      frames += 1
      // Only the latest requested frame is held, and nothing is painted until message() calls it.
      frame = run
      return () => {
        frame = null
      }
    },
    isCurrent: () => isCurrent,
    show: (painted) => {
      shown = painted
    },
  })
  const message = () => {
    // Painting happens here, so deltas sent since the last look appear together. Before anything
    // was painted, answer() gives the message instead.
    frame?.()
    return shown ?? answer()
  }
  return {
    message,
    frames: () => frames,
    leave: () => {
      isCurrent = false
    },
    connected: () => callbacks.onConnectionStatus({ state: 'connected' }),
    think: (...deltas: string[]) =>
      deltas.forEach((delta) => callbacks.onThinkingDelta(delta, META)),
    say: (...deltas: string[]) => deltas.forEach((delta) => callbacks.onDelta(delta, META)),
    act: (activity: Partial<ChatStreamActivity>) =>
      callbacks.onActivity({ message: 'Working', ...activity }, META),
    warn: (text: string) => callbacks.onWarning({ message: text, turnsRemaining: null }, META),
    wait: () => callbacks.onWaiting(META, 'local_operation'),
    propose: (
      id: string,
      approvalState: ChatStreamEventMeta['approvalState'],
      turnSeq: number | null = null,
    ) => callbacks.onApprovalRequested(id, { ...META, approvalState, turnSeq }),
    startOver: (attempt: number) => callbacks.onAttemptReset('Trying again...', META, attempt),
    // The fields of an item come last, so a test can override the kind or display state of
    // CONFIRMED.
    confirm: (...items: object[]) =>
      callbacks.onPreambleHistory(
        items.map((item) => ({ ...CONFIRMED, ...item })),
        META,
      ),
    /** What the work history shows, as "kind round: text". */
    work: () =>
      message().liveWorkItems.map(
        ({ kind, round, text, growing, activity }) =>
          `${kind} ${round}: ${text ?? (growing ? cleanText(growing) : activity?.message)}`,
      ),
    ids: () => message().liveWorkItems.map(({ id }) => id),
    text: () => answerText(message()),
    /** What the turn waits for. */
    status: () => [message().state, message().statusNote].filter(Boolean).join(': '),
    // Steering does not come through a stream callback: it changes the state directly and is filed
    // under the round that is open at that moment.
    steer: (text: string) =>
      change((now) => ({ ...now, work: appendSteeringWork(now.work, text, now.round.number) })),
  }
}

test('reasoning that resumes after an activity opens a round; an answer does not', () => {
  const turn = liveTurn()
  expect(turn.message().state).toBe('searching')
  turn.act({ message: 'Looking around' })
  // Round 0 has no text yet, so the break left by the first activity does not raise the number.
  turn.think('I look', ' it up.')
  turn.act({ message: 'Read a page' })
  turn.say('First', ' this.')
  // The second activity left a break, and answer text came after it without using it up. Round 0
  // has text by now, so this reasoning moves on to round 1, and the answer after it stays there.
  turn.think('And now?')
  turn.say('Then that.')
  expect(turn.work()).toEqual([
    'activity 0: Looking around',
    'reasoning_summary 0: I look it up.',
    'activity 0: Read a page',
    'assistant_text 0: First this.',
    'reasoning_summary 1: And now?',
    'assistant_text 1: Then that.',
  ])
  expect(turn.message()).toMatchObject({ state: 'working', currentPhase: 'responding' })
  expect(turn.text()).toBe('First this.\nThen that.')
})

test('several deltas of one frame are painted together, and none for a turn that was left', () => {
  const turn = liveTurn()
  turn.say('One', ' two')
  expect(turn.frames()).toBe(1)
  expect(turn.text()).toBe('One two')
  turn.say(' three')
  // The third delta has arrived but is not painted yet. The frame that message() runs next must
  // show nothing, so the text stays as it was last painted.
  turn.leave()
  expect(turn.text()).toBe('One two')
})

test('leaked tool markup shows nowhere, in whatever round it came', () => {
  const turn = liveTurn()
  // The markup is split between deltas, so looking at each delta alone would not find it.
  turn.say('Done. <|DS', 'ML|invoke name="x">', 'secret argument')
  turn.act({ message: 'Read a page' })
  turn.think('Next.')
  turn.say('In other wor', 'ds')
  expect(JSON.stringify(turn.message())).not.toMatch(/secret|DSML|invoke/)
  // While the text still grows, its tail "ds" is held back. The activity below closes the text,
  // and the finished item then has the whole word; it is second to last because that activity
  // follows it.
  expect(turn.work()?.at(-1)).toBe('assistant_text 1: In other wor')
  turn.act({ message: 'Read another page' })
  expect(turn.work()?.at(-2)).toBe('assistant_text 1: In other words')
})

test('a new attempt keeps the work, numbers its rounds on, and names nothing twice', () => {
  const turn = liveTurn()
  turn.act({ message: 'Read a page' })
  turn.say('I begin.')
  turn.act({ message: 'Read another page' })
  turn.startOver(2)
  expect([turn.status(), turn.text()]).toEqual(['working: Trying again...', ''])
  // The reset drops the answer text of the ended attempt: live-2 is gone, and kept holds live-1
  // and live-3.
  const kept = turn.ids()
  turn.say('I begin again.')
  // This arrives after the new attempt has begun to write, yet it belongs to attempt 1, so it goes
  // back between the two kept activities, under its own id.
  turn.confirm({ id: 'preamble', attempt: 1, text: 'I begin.' })
  turn.think('Further.')
  expect(turn.work()).toEqual([
    'activity 0: Read a page',
    'assistant_text 0: I begin.',
    'activity 0: Read another page',
    'assistant_text 1: I begin again.',
    'reasoning_summary 1: Further.',
  ])
  expect(turn.text()).toBe('I begin again.')
  // Sequences are numbered afresh to match the order shown, while ids are not reused: the dropped
  // live-2 still counts, so the new attempt starts at live-4.
  expect(turn.message().liveWorkItems?.map(({ sequence }) => sequence)).toEqual([1, 2, 3, 4, 5])
  expect(turn.ids()).toEqual([kept?.[0], 'preamble', kept?.[1], 'live-4', 'live-5'])
})

test('confirmed preambles come in the order of their attempts, each once', () => {
  const turn = liveTurn()
  // These two calls end attempts 1 and 2, which gives the preambles of both a place to go.
  turn.startOver(2)
  turn.startOver(3)
  const [one, two, three] = [
    { id: '1a', attempt: 1, text: 'one' },
    { id: '1b', attempt: 1, text: 'two' },
    { id: '2', attempt: 2, text: 'three' },
  ]
  turn.confirm(three, one, two)
  // The first is a repeat and the second names an attempt that never ended here, so neither adds
  // an item.
  turn.confirm(one, { id: '9', attempt: 9, text: 'of no attempt' })
  expect(turn.ids()).toEqual(['1a', '1b', '2'])
})

test('warnings about a lost provider replace one another and go once it is back', () => {
  const turn = liveTurn()
  turn.act({ message: 'Read a page' })
  turn.warn('Agent provider stopped responding.')
  turn.warn('Retrying in 5 s, attempt 2')
  const shown = () => turn.message().liveActivities?.map(({ message }) => message)
  expect(shown()).toEqual(['Read a page', 'Retrying in 5 s, attempt 2'])
  // Warnings are listed among the activities but are not work, so the history keeps its single
  // item.
  expect(turn.work()).toHaveLength(1)
  turn.connected()
  expect(shown()).toEqual(['Read a page'])
  expect(turn.message().liveActivity?.message).toBe('Read a page')
  // Either kind of text removes the warning. Text does so only while the turn has no phase, so the
  // second pass also needs the warning to have cleared the phase that the first pass set.
  for (const goOn of [turn.say, turn.think]) {
    turn.warn('Retrying in 5 s, attempt 3')
    goOn('Here it is.')
    expect(shown()).toEqual(['Read a page'])
  }
})

test('reports of one operation on this computer update its row, and never backwards', () => {
  const turn = liveTurn()
  const write = { tool: 'localWrite', filename: 'a.md', call_id: 'call-1' }
  turn.act({ ...write, state: 'running' })
  turn.act({ message: 'Read a page' })
  // An update to a local operation moves its item to the end, so it now follows the page that was
  // read after the write began.
  turn.act({ ...write, state: 'succeeded' })
  const work = turn.work()
  expect(work).toEqual(['activity 0: Read a page', 'activity 0: Created a.md'])
  // This report is older news than the finished row, so the turn is handed back unchanged, its
  // latest activity included.
  turn.act({ ...write, state: 'running' })
  expect(turn.work()).toEqual(work)
  expect(turn.message().liveActivity?.message).toBe('Created a.md')
})

test('what an operation came to takes the place of its running row', () => {
  const turn = liveTurn()
  const search = { activity: 'search', tool: 'web_search', operation_id: 'ab'.repeat(32) }
  const write = { tool: 'editDocument', operation_id: 'cd'.repeat(32), filename: 'Plan.md' }
  turn.act({ ...search, state: 'running', message: 'tides' })
  turn.act({ ...write, activity: 'tool_call', action: 'running', message: 'editDocument' })
  // In the work, an outcome replaces the running item with the same operation id where it stands,
  // so the search stays ahead of the edit although it ends after the edit began.
  turn.act({ ...search, state: 'failed', message: 'tides' })
  turn.act({ ...write, activity: 'file_change', action: 'edited', message: 'Edited Plan.md' })
  // The search is known to have failed, so a late running report must change neither the rows nor
  // the work.
  turn.act({ ...search, state: 'running', message: 'tides' })
  const { liveActivities = [], liveWorkItems = [] } = turn.message()
  const rows = ['Search failed for tides', 'Edited Plan.md']
  const shown = (activities: readonly LiveActivity[]) =>
    liveActivityRows(activities).map(({ prefix, label }) => `${prefix} ${label}`)
  expect(shown(liveActivities)).toEqual(rows)
  expect(shown(liveWorkItems.flatMap(({ activity }) => activity ?? []))).toEqual(rows)
})

test('all reports of one document read are one piece of work, until it is read', () => {
  const turn = liveTurn()
  const read = { tool: 'readDocument', call_id: 'call-1' }
  turn.act({ ...read, message: 'Reading', action: 'running' })
  turn.act({ ...read, activity: 'file_read', message: 'Read Plan.md', filename: 'Plan.md' })
  // An item found by its call key is left alone once its activity is of the kind "reading", so
  // late progress cannot replace the name of the document.
  turn.act({ ...read, message: 'Reading once more', action: 'running' })
  expect(turn.work()).toEqual(['activity 0: Read Plan.md'])
})

test('what a turn leaves behind is listed once', () => {
  const turn = liveTurn()
  const sent = { activity: 'notification_sent', notification_id: 'N', recipient_name: 'Ines' }
  const schedule = { activity: 'schedule_change', schedule_id: 'S' }
  turn.act(sent)
  turn.act(sent)
  // Without an id there is nothing to tell this notification from others by, so it is left out of
  // the outcomes and shows in the work only.
  turn.act({ ...sent, notification_id: null, recipient_name: 'Tomás' })
  turn.act({ ...schedule, action: 'created', status: 'active' })
  // The second change merges into the first because both have the id S. Its status "completed" is
  // turned into "scheduled", since the turn still runs.
  turn.act({ ...schedule, action: 'renamed', status: 'completed' })
  expect(turn.message()).toMatchObject({
    notificationSents: [{ notificationId: 'N', recipientName: 'Ines' }],
    scheduleChanges: [{ scheduleId: 'S', action: 'updated', status: 'scheduled' }],
  })
  expect(turn.work()).toContain('activity 0: Notification sent to Tomás')
})

test('a wait shows until the turn goes on, whatever is painted meanwhile', () => {
  const turn = liveTurn()
  turn.say('I look into the folder.')
  turn.wait()
  expect(turn.status()).toBe('waiting: Waiting for local command...')
  // Text clears a wait that was reported directly.
  turn.say(' There it is.')
  expect(turn.status()).toBe('working')
  // This wait follows from the proposal itself, so the activity and the text below, which clear
  // the turn's own wait, do not end it.
  turn.propose('P', 'pending_human')
  turn.act({ message: 'Read a page' })
  turn.say('Done, if you agree.')
  expect(turn.status()).toBe('waiting: Waiting for approval...')
  expect(turn.message().approvalProposalIds).toEqual(['P'])
})

const FOR_A_PERSON = 'waiting: Waiting for approval...'
type Report = Parameters<ReturnType<typeof liveTurn>['propose']>

// Each report is an id, an approval state and a turnSeq, and the last list has the status after
// each report. In the second row, number 5 comes after 7 and is ignored, and so is a report
// without state or number. In the third row the same bare report is the first for its proposal,
// and then it counts as a wait.
test.each<[string, Report[], string[]]>([
  [
    'waits for a person first, then for the reviewer',
    [
      ['P', 'pending_human', 1],
      ['Q', 'pending_auto_review', 2],
      ['P', 'executing', 3],
      ['Q', 'succeeded', 4],
    ],
    [FOR_A_PERSON, FOR_A_PERSON, 'working: Reviewing action...', 'working'],
  ],
  [
    'ignores what an event overtook',
    [
      ['P', 'executing', 7],
      ['P', 'pending_human', 5],
      ['P', undefined],
    ],
    ['working', 'working', 'working'],
  ],
  ['takes an unknown state for a wait', [['P', undefined]], [FOR_A_PERSON]],
])('a turn with proposals %s', (_what, reports, shown) => {
  const turn = liveTurn()
  turn.act({ message: 'Read a page' })
  // The status is read inside the loop, because a later report would hide what an earlier one led
  // to.
  const statuses = reports.map((report) => {
    turn.propose(...report)
    return turn.status()
  })
  expect(statuses).toEqual(shown)
})

test.each([
  ['awaiting_approval', 'approval'],
  ['awaiting_local_tool', 'computer'],
  ['delegation_wait', 'agents'],
  ['running', undefined],
])('a turn with the status %s waits for %s', (status, wait) => {
  expect(waitOfStatus(status)).toBe(wait)
})

test('what a person says meanwhile follows the paragraph that is being written', () => {
  const turn = liveTurn()
  turn.say('The date holds, ')
  turn.steer('And the prices?')
  // A single line break does not end a paragraph, so this still joins the text before the aside.
  turn.say('I think.\n')
  expect(turn.work()).toEqual([
    'assistant_text 0: The date holds, I think.\n',
    'steering 0: And the prices?',
  ])
  // The text so far ends in a line break, so this delta's first character completes a blank line.
  // The delta is cut at 1: the break closes the old text, the aside follows it, and "The prices"
  // begins a new item.
  turn.say('\nThe prices')
  turn.say(' are open.')
  turn.steer('Since when?')
  // An activity closes the open text first, so the text and its aside both come before the new
  // item.
  turn.act({ message: 'Read a page' })
  expect(turn.work()).toEqual([
    'assistant_text 0: The date holds, I think.\n\n',
    'steering 0: And the prices?',
    'assistant_text 0: The prices are open.',
    'steering 0: Since when?',
    'activity 0: Read a page',
  ])
  expect(turn.message().liveWorkItems.map(({ sequence }) => sequence)).toEqual([1, 2, 3, 4, 5])
})

test('a credential in a command is masked wherever the command shows', () => {
  const turn = liveTurn()
  const command = 'curl -H "Authorization: Bearer abc.DEF-1" https://example.com'
  turn.act({ tool: 'localRunCommand', state: 'running', call_id: 'call-1', command })
  // Here the command arrives as the message rather than in its own field, so masking the command
  // field alone would not be enough.
  turn.act({ activity: 'tool_call', message: command })
  expect(JSON.stringify(turn.message())).not.toContain('abc.DEF')
  expect(turn.message().liveActivities?.[0]?.command).toContain('Bearer [REDACTED]')
})
