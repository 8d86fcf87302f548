/*
 * Plays a random sequence of acts in three windows on a simulated deployment, then compares what
 * the windows show with what is stored. Acts type, answer, command, reload or disturb, and each
 * change goes through one shared play record. That record keeps every typed word and every answer
 * pressed, which is how lost, doubled or foreign answers are found at the end. The comparison has
 * to wait until the mishaps are over and the windows have read their runs again.
 */
import { mishaps } from '@shared/testing/mishaps'
import { type Acts, dayPlanner, type Step } from '@shared/testing/randomDay'
import { pick } from '@shared/testing/randomFrom'
import { createWindowedProgram } from '@renderer/services/drafts/testing/windowedProgram'
import { openWindow, type RunWindow } from './runWindow'
import type { StoredRun, World } from './world'

/** What somebody has answered, and to which text. */
interface Press {
  window: RunWindow
  /**
   * The predecessor's output that was on screen at the press, so that an answer stored against
   * another output does not match.
   */
  output: string
  choice: string
  text: string
}

interface Play {
  world: World
  windows: RunWindow[]
  words: string[]
  presses: Press[]
}
type Act = Acts<Play, RunWindow>[string][1]

function type({ words }: Play, window: RunWindow) {
  const seen = window.review().shown()
  if (!seen?.isOpen || seen.isBusy || seen.pending !== null) return
  // The full stop keeps words apart: "w1." is not part of "w12.", so a search for one never finds
  // the other.
  const word = `w${words.length}.`
  words.push(word)
  seen.changeDraft((text) => `${text}${word}`)
}

/** Half of them press twice. */
function answer({ presses }: Play, window: RunWindow, a: number, b: number) {
  const seen = window.review().shown()
  const choice = seen && pick(seen.choices, a)
  if (!choice || seen.isBusy) return
  const output = seen.record.predecessor?.output_message ?? ''
  // Noted before it is sent, so an answer whose reply is lost still counts as given. A double
  // press is noted once.
  presses.push({ window, output, choice: choice.value, text: seen.draft })
  void seen.choose(choice)
  if (b < 0.5) void seen.choose(choice)
}

const tell =
  (action: 'stop' | 'continue' | 'retry'): Act =>
  async (play, window) => {
    if (!window.shown()?.actions.includes(action)) return
    const next = window.tell(action)
    // Not awaited, so other acts can happen while the command is under way. If a run comes back,
    // it takes the window's place.
    void next.then((run) => run && open(play, window, run))
  }

function open({ windows, world }: Play, window: RunWindow, run: Parameters<typeof openWindow>[2]) {
  // A late reply may belong to a window that has been replaced since; then nothing opens.
  const index = windows.indexOf(window)
  if (index < 0) return
  window.close()
  windows[index] = openWindow(world, window.program, run)
}

/** The step as the run shows it, or one wait as the inbox does. */
function look({ world }: Play, window: RunWindow, a: number) {
  const run = world.runs().find(({ id }) => id === window.runId)
  const wait = run?.waits.at(-1)
  const { runId } = window
  // Without a wait number the window shows the step itself, also when the run has not waited yet.
  if (a < 0.3 || !wait) window.look({ runId, nodeId: 'review' })
  else window.look({ runId, nodeId: wait.node_id, waitSeq: wait.wait_seq })
}

function reload(play: Play, window: RunWindow) {
  const run = play.world.runs().find(({ id }) => id === window.runId)
  if (run) open(play, window, run)
}

const endStep =
  (end: 'badly' | 'unfinished'): Act =>
  ({ world }) => {
    // Takes the last run in the list, whichever window the act was drawn for.
    const run = world.runs().at(-1)
    if (run) world.deployment.data.workflowRuns.step(run, end)
  }

/**
 * Each act gets the window and two numbers, a and b. For a wait with b at 0.5, a below 0.8 passes
 * 2 seconds and any other a passes 20.
 */
const acts: Acts<Play, RunWindow> = {
  type: [12, type],
  answer: [14, answer],
  stop: [1, tell('stop')],
  continue: [4, tell('continue')],
  retry: [4, tell('retry')],
  refresh: [2, (_, window) => void window.refresh()],
  look: [3, look],
  ...mishaps,
  wait: [14, ({ world }, _, a, b) => world.pass(a < 0.8 ? b * 4000 : b * 40_000)],
  reload: [2, reload],
  failStep: [2, endStep('badly')],
  leaveStep: [2, endStep('unfinished')],
}

export const planDay = dayPlanner(acts, 3)

/**
 * Two windows of one program and one elsewhere show the same run. Returns what is wrong in the end, when nothing fails
 * any more.
 */
export async function playDay(world: World, steps: readonly Step[], tell: (line: string) => void) {
  const run = world.start()
  const createProgram = () => createWindowedProgram(world.clock, [world.deployment.origin])
  const [here, elsewhere] = [createProgram(), createProgram()]
  const windows = [here, here, elsewhere].map((program) => openWindow(world, program, run))
  const play: Play = { world, windows, words: [], presses: [] }
  await world.pass(3000)
  for (const [name, index, a, b] of steps) {
    const window = windows[index]
    if (!window) continue
    await acts[name]?.[1](play, window, a, b)
    await world.pass(50)
    // Looked up again, since the act may have put another window at this index.
    tell(`${name} in ${index}: ${onScreen(windows[index])}`)
  }

  // The order matters: mishaps end first, a minute lets pending work finish, and only then does
  // every window read again. Problems are gathered before closing, because the check reads the
  // open windows and their drafts.
  world.way.putRight()
  await world.pass(60_000)
  for (const window of windows) void window.refresh()
  await world.pass(10_000)
  const problems = [...windows.flatMap((window) => compare(play, window)), ...misled(play)]
  for (const window of windows) window.close()
  await world.pass(100)
  for (const program of [here, elsewhere]) program.end()
  world.empty()
  return problems
}

type Wait = StoredRun['waits'][number]

/**
 * Choice, output and text must all agree. Without a wait nothing matches.
 */
const isAnswer = ({ choice, output, text }: Press, wait?: Wait) =>
  choice === wait?.choice &&
  output === wait.predecessor?.output_message &&
  text === wait.response_text

/** Whether the window shows what is stored, and lets its person go on. */
function compare({ presses, world }: Play, window: RunWindow): string[] {
  const stored = world.runs().find(({ id }) => id === window.runId)
  const shown = window.shown()
  const review = window.review().shown()
  const { status, state_generation } = stored ?? {}
  const problems: string[] = []
  // The generation tells apart two states that share a status.
  if (shown?.run.status !== status || shown?.run.state_generation !== state_generation)
    problems.push(`another state: ${onScreen(window)} in place of ${status}`)
  if (shown?.isBusy || review?.isBusy) problems.push(`works for ever: ${onScreen(window)}`)
  if (shown?.actions.length && shown.actions.every((action) => shown.obstacleTo(action)))
    problems.push(`nothing can be told: ${onScreen(window)}`)
  const wait = stored?.waits.find(({ wait_seq }) => wait_seq === review?.record.wait_seq)
  if (review && wait?.choice !== review.record.choice)
    problems.push(`another answer: ${onScreen(window)} in place of ${wait?.choice}`)
  // Whoever has answered otherwise meanwhile is told that it came too late.
  const last = presses.findLast((press) => press.window === window)
  // A failure is wrong only if this window's last answer is the stored one and no other window
  // gave the same. Otherwise the stored answer may be the other's, and the refusal is right.
  const isOwn = last !== undefined && isAnswer(last, wait)
  if (
    review?.failure &&
    isOwn &&
    !presses.some((press) => press.window !== window && isAnswer(press, wait))
  )
    problems.push(`taken, but told otherwise: ${review.failure}`)
  // A review of an older wait may well be closed; the newest one must be open.
  const isAwaited = status === 'waiting_for_human' && wait === stored?.waits.at(-1)
  if (isAwaited && !review?.isOpen) problems.push(`no way to answer: ${onScreen(window)}`)
  return problems
}

/** Answers that went astray, twice or nowhere. */
function misled({ presses, windows, words, world }: Play): string[] {
  // Looks through the waits of all runs, since a retry can lead a window to another one.
  const answered = world.runs().flatMap(({ waits }) => waits.filter(({ choice }) => choice))
  const unseen = answered.filter((wait) => !presses.some((press) => isAnswer(press, wait)))
  const drafts = windows.flatMap((window) => window.drafted())
  // Counts answers, not occurrences. A word in no answer is still accounted for while some
  // window's draft holds it.
  const count = (word: string) =>
    answered.filter(({ response_text }) => response_text?.includes(word)).length
  return [
    ...unseen.map((wait) => `nobody has answered so: ${wait.choice} “${wait.response_text}”`),
    ...words.filter((word) => count(word) > 1).map((word) => `counted twice: ${word}`),
    ...words
      .filter((word) => count(word) === 0 && !drafts.some((text) => text.includes(word)))
      .map((word) => `gone: ${word}`),
  ]
}

function onScreen(window?: RunWindow): string {
  const { actions, error, isBusy, run } = window?.shown() ?? {}
  const { draft, choices, pending, record, isOpen } = window?.review().shown() ?? {}
  const ways = choices?.map(({ value }) => value)
  const review = { wait: record?.wait_seq, answer: record?.choice, isOpen, draft, ways, pending }
  // Undefined fields drop out of the JSON, so a missing window gives just an empty review.
  return JSON.stringify({ status: run?.status, error: error?.message, isBusy, actions, review })
}
