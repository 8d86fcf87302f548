import { attack, attackRounds, attackTimeout } from '@shared/testing/attack'
import { passTimeWith } from '@shared/testing/passTimeWith'
import { pick } from '@shared/testing/randomFrom'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock } from '@shared/testing/testClock'
import { beforeEach, it, vi } from 'vitest'
import { createSharedDrafts, openWindow, type RunWindow, type StoredRun } from './testing/runWindow'

/** Set `ATTACK_ROUNDS` to a few thousand after a change of how people answer runs. */
const rounds = attackRounds(20)
const STEPS = 30

beforeEach(() => {
  for (const level of ['debug', 'info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => undefined)
})

async function createWorld() {
  const clock = createTestClock()
  const deployment = await startDeployment({ clock })
  const { people, workflows } = deployment.data
  const [maria] = people
  const known = workflows.of().find(({ title }) => title === 'Reseller price list')
  if (!maria || !known) throw new Error('Nobody works here.')
  // It asks again and again. Under a name that the team has not given, a step tells how often it was done.
  const text = known.draft_yaml
    .replace('label: Write the list', 'label: Write')
    .replace('next: told', 'next: write')
  const workflow = workflows.add(maria, { text })
  workflows.publish(workflow)
  const pass = passTimeWith(clock, [deployment])
  return { clock, deployment, workflow, pass, renewal: { works: true } }
}
type World = Awaited<ReturnType<typeof createWorld>>

/** What somebody has answered, and to which text. */
interface Press {
  window: RunWindow
  output: string
  choice: string
  text: string
}

interface Play {
  world: World
  windows: RunWindow[]
  words: string[]
  presses: Press[]
  remedies: (() => void)[]
}

type Act = (play: Play, window: RunWindow, a: number, b: number) => unknown

const runsOf = ({ deployment, workflow }: World) =>
  deployment.data.workflowRuns.runs.filter(({ workflow_id }) => workflow_id === workflow.id)

function type({ words }: Play, window: RunWindow) {
  const seen = window.review().shown()
  if (!seen?.isOpen || seen.isBusy || seen.pending !== null) return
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
  presses.push({ window, output, choice: choice.value, text: seen.draft })
  void seen.choose(choice)
  if (b < 0.5) void seen.choose(choice)
}

const tell =
  (action: 'stop' | 'continue' | 'retry'): Act =>
  async (play, window) => {
    if (!window.shown()?.actions.includes(action)) return
    const next = window.tell(action)
    void next.then((run) => run && open(play, window, run))
  }

function open({ windows, world }: Play, window: RunWindow, run: Parameters<typeof openWindow>[1]) {
  const index = windows.indexOf(window)
  if (index < 0) return
  window.close()
  windows[index] = openWindow(world, run, window.openDrafts)
}

/** The step as the run shows it, or one wait as the inbox does. */
function look({ world }: Play, window: RunWindow, a: number) {
  const run = runsOf(world).find(({ id }) => id === window.runId)
  const wait = run?.waits.at(-1)
  const { runId } = window
  if (a < 0.3 || !wait) window.look({ runId, nodeId: 'review' })
  else window.look({ runId, nodeId: wait.node_id, waitSeq: wait.wait_seq })
}

function reload(play: Play, window: RunWindow) {
  const run = runsOf(play.world).find(({ id }) => id === window.runId)
  if (run) open(play, window, run)
}

const PATHS = [/review-response$/, /\/(stop|continue|retry)$/, /review$/, /workflow-runs/]
const FAULTS = [
  { answer: { status: 500 } },
  { answer: { status: 503 } },
  { delayMs: 5000 },
  { delayMs: 40_000 },
  { cut: 'answer' },
  { cut: 'request' },
] as const

function fail({ world }: Play, _: RunWindow, a: number, b: number) {
  const times = 1 + Math.floor(((a * 97) % 1) * 4)
  world.deployment.faults.add({ path: pick(PATHS, a), times, ...pick(FAULTS, b) })
}

/** The token runs out, and for a while there may be no other one. */
function expire({ remedies, world }: Play, _: RunWindow, a: number, b: number) {
  const { data, sessions } = world.deployment
  sessions.expireAccessTokens(data.people[0]?.id ?? '')
  world.renewal.works = a < 0.7
  const renew = () => void (world.renewal.works = true)
  remedies.push(renew)
  world.clock.after(Math.round(b * 60_000), renew)
}

const endStep =
  (end: 'badly' | 'unfinished'): Act =>
  ({ world }) => {
    const run = runsOf(world).at(-1)
    if (run) world.deployment.data.workflowRuns.step(run, end)
  }

const acts: Readonly<Record<string, readonly [often: number, act: Act]>> = {
  type: [12, type],
  answer: [14, answer],
  wait: [14, ({ world }, _, a, b) => world.pass(a < 0.8 ? b * 4000 : b * 40_000)],
  stop: [1, tell('stop')],
  continue: [4, tell('continue')],
  retry: [4, tell('retry')],
  refresh: [2, (_, window) => void window.refresh()],
  look: [3, look],
  reload: [2, reload],
  fault: [8, fail],
  expire: [2, expire],
  failStep: [2, endStep('badly')],
  leaveStep: [2, endStep('unfinished')],
}
const names = Object.entries(acts).flatMap(([name, [often]]) => Array<string>(often).fill(name))

type Step = readonly [name: string, window: number, a: number, b: number]

const plan = (random: () => number): Step[] =>
  Array.from({ length: STEPS }, () => [
    pick(names, random()) ?? '',
    Math.floor(random() * 3),
    random(),
    random(),
  ])

/** Two windows of one program and one elsewhere show the same run. Returns what is wrong in the end, when nothing fails any more. */
async function play(world: World, steps: readonly Step[], say: (line: string) => void) {
  const { deployment, pass, workflow } = world
  const run = deployment.data.workflowRuns.start(workflow, { source_kind: 'manual', stepMs: 500 })
  const [here, elsewhere] = [createSharedDrafts(), createSharedDrafts()]
  const windows = [here, here, elsewhere].map((drafts) => openWindow(world, run, drafts))
  const now: Play = { world, windows, words: [], presses: [], remedies: [] }
  await pass(3000)
  for (const [name, index, a, b] of steps) {
    const window = windows[index]
    if (!window) continue
    await acts[name]?.[1](now, window, a, b)
    await pass(50)
    say(`${name} in ${index}: ${onScreen(windows[index])}`)
  }

  for (const end of now.remedies) end()
  deployment.faults.clear()
  await pass(120_000)
  for (const window of windows) void window.refresh()
  await pass(10_000)
  const problems = [...windows.flatMap((window) => compare(now, window)), ...misled(now)]
  for (const window of windows) window.close()
  await pass(100)
  deployment.data.workflowRuns.runs.splice(deployment.data.workflowRuns.runs.indexOf(run))
  deployment.traffic.clear()
  return problems
}

type Wait = StoredRun['waits'][number]

const isAnswer = ({ choice, output, text }: Press, wait?: Wait) =>
  choice === wait?.choice &&
  output === wait.predecessor?.output_message &&
  text === wait.response_text

/** Whether the window shows what is stored, and lets its person go on. */
function compare({ presses, world }: Play, window: RunWindow): string[] {
  const stored = runsOf(world).find(({ id }) => id === window.runId)
  const shown = window.shown()
  const review = window.review().shown()
  const { status, state_generation } = stored ?? {}
  const problems: string[] = []
  if (shown?.run.status !== status || shown?.run.state_generation !== state_generation)
    problems.push(`another state: ${onScreen(window)} in place of ${status}`)
  if (shown?.isBusy || review?.isBusy) problems.push(`works for ever: ${onScreen(window)}`)
  if (shown?.actions.length && shown.actions.every((action) => shown.obstacleTo(action)))
    problems.push(`nothing can be told: ${onScreen(window)}`)
  const wait = stored?.waits.find(({ wait_seq }) => wait_seq === review?.record.wait_seq)
  if (review && wait?.choice !== review.record.choice)
    problems.push(`another answer: ${onScreen(window)} in place of ${wait?.choice}`)
  const isOwn = presses.some((press) => press.window === window && isAnswer(press, wait))
  if (
    review?.failure &&
    isOwn &&
    !presses.some((press) => press.window !== window && isAnswer(press, wait))
  )
    problems.push(`taken, but told otherwise: ${review.failure}`)
  const isAwaited = status === 'waiting_for_human' && wait === stored?.waits.at(-1)
  if (isAwaited && !review?.isOpen) problems.push(`no way to answer: ${onScreen(window)}`)
  return problems
}

/** Answers that went astray, twice or nowhere. */
function misled({ presses, windows, words, world }: Play): string[] {
  const answered = runsOf(world).flatMap(({ waits }) => waits.filter(({ choice }) => choice))
  const unseen = answered.filter((wait) => !presses.some((press) => isAnswer(press, wait)))
  const drafts = windows.flatMap((window) => [...window.drafts.store.getState().texts.values()])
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
  return JSON.stringify({ status: run?.status, error: error?.message, isBusy, actions, review })
}

it(
  'a run gets every answer once, to what its person saw, and goes on, whatever fails',
  { timeout: attackTimeout(rounds) },
  async () => {
    const world = await createWorld()
    await attack({ rounds, plan, play: (steps, say) => play(world, steps, say) })
  },
)
