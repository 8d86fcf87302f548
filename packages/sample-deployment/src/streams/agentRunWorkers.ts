import { createHash } from 'node:crypto'
import { isFinished, type Run, type RunEvent } from '../data/runs.ts'
import { newId } from '../ids.ts'
import type { World } from '../world.ts'
import { createRunOutput } from './agentRunOutput.ts'
import { piecesOf, storyOf, type Step } from './agentRunStories.ts'

const PIECE_TIME = 80

interface Work {
  run: Run
  attempt: number
  steering: string[]
  steps: Step[]
  /** What a person has to decide before it goes on. */
  question: (Step & { kind: 'ask' }) | null
  /** Ends the wait before the next step. */
  cancel(): void
}

/** Agents that take up every queued run and work on it until it ends. */
export function startRunWorkers(world: World) {
  const { clock } = world
  const { runs } = world.data
  const output = createRunOutput(world)
  const works = new Map<string, Work>()

  /** Never at once: whoever hears of an event must hear of it before the next one happens. */
  function later(work: Work, ms: number, act: () => void) {
    work.cancel()
    work.cancel = clock.after(ms, () => {
      if (!isFinished(work.run.status)) act()
    })
  }

  function begin(run: Run) {
    const steps = storyOf(run.task, { number: 1, steering: [] })
    const work: Work = { run, attempt: 1, steering: [], steps, question: null, cancel: () => {} }
    works.set(run.id, work)
    later(work, 500, () => {
      runs.append(run, 'status', { status: 'running' })
      goOn(work)
    })
  }

  function goOn(work: Work) {
    const step = work.steps.shift()
    if (step) later(work, step.ms, () => take(work, step))
  }

  function take(work: Work, step: Step) {
    const { run } = work
    if (step.kind === 'ask') return ask(work, step)
    if (step.kind === 'fail') {
      runs.append(run, 'error', { code: step.code, message: step.message, retryable: false })
      runs.append(run, 'status', { status: 'failed' })
      return
    }
    if (step.kind === 'finish') return write(work, piecesOf(step.answer), step.answer)
    if (step.kind === 'file') output.file(run, step)
    else if (step.kind === 'write') output.document(run, step)
    else runs.append(run, step.kind, step.data)
    goOn(work)
  }

  function write(work: Work, pieces: string[], answer: string) {
    const { run } = work
    const delta = pieces.shift()
    if (delta === undefined) {
      runs.append(run, 'result', { final_response: answer })
      runs.append(run, 'status', { status: 'succeeded' })
      return
    }
    runs.append(run, 'output_delta', { delta, output_seq: run.output_seq + 1 })
    later(work, PIECE_TIME, () => write(work, pieces, answer))
  }

  function ask(work: Work, question: Step & { kind: 'ask' }) {
    const { run } = work
    const { message, tool } = question
    work.question = question
    runs.append(run, 'approval', {
      approval_id: newId(),
      tool_call_id: `${tool}-1`,
      action_hash: createHash('sha256').update(message).digest('hex'),
      policy_generation: 1,
      state: 'pending',
      message,
    })
    runs.append(run, 'status', { status: 'waiting_for_approval' })
  }

  function startOver(work: Work, message: string) {
    work.steering.push(message)
    work.attempt += 1
    work.question = null
    later(work, 500, () => {
      const { attempt, run, steering } = work
      withdraw(run)
      runs.append(run, 'attempt_reset', { attempt, reason: 'steering' })
      work.steps = storyOf(run.task, { number: attempt, steering })
      goOn(work)
    })
  }

  /** Takes back a question that the new attempt may never ask. */
  function withdraw(run: Run) {
    const asked = runs.events(run.id).findLast(({ kind }) => kind === 'approval')
    if (run.status !== 'waiting_for_approval' || !asked || !('approval_id' in asked.data)) return
    runs.append(run, 'approval', { ...asked.data, state: 'superseded' })
    runs.append(run, 'status', { status: 'running' })
  }

  runs.onEvent((run: Run, event: RunEvent) => {
    const work = works.get(run.id)
    if ('status' in event.data && event.data.status === 'queued') begin(run)
    if (!work) return
    if (isFinished(run.status)) {
      work.cancel()
      works.delete(run.id)
    }
    if (event.kind === 'steering' && 'message' in event.data) startOver(work, event.data.message)
    if (work.question && 'approval_id' in event.data && event.data.state !== 'pending') {
      const { allowed, denied } = work.question
      work.question = null
      work.steps = [...(event.data.state === 'allowed' ? allowed : denied)]
      later(work, 500, () => goOn(work))
    }
  })
}
