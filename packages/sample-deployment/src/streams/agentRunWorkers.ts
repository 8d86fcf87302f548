import { createHash } from 'node:crypto'
import { isoTime, type DeploymentClock } from '../clock.ts'
import { isFinished, type Run, type RunEvent, type RunStore } from '../data/runs.ts'
import { newId } from '../ids.ts'
import { piecesOf, storyOf, type Step } from './agentRunStories.ts'

const PIECE_TIME = 80

interface Work {
  run: Run
  attempt: number
  steering: string[]
  steps: Step[]
  /** For a person's decision. */
  waits: boolean
  /** Ends the wait before the next step. */
  cancel(): void
}

/** Agents that take up every queued run and work on it until it ends. */
export function startRunWorkers(runs: RunStore, clock: DeploymentClock) {
  const works = new Map<string, Work>()

  /** Never at once: whoever hears of an event must hear of it before the next one happens. */
  function later(work: Work, ms: number, act: () => void) {
    work.cancel()
    work.cancel = clock.after(ms, () => {
      if (!isFinished(work.run.status)) act()
    })
  }

  function begin(run: Run) {
    const work: Work = { run, attempt: 1, steering: [], steps: [], waits: false, cancel: () => {} }
    works.set(run.id, work)
    work.steps = storyOf(run.task, { number: 1, steering: [] })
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
    if (step.kind === 'file') {
      runs.append(run, 'artifact', { artifact: handleOf(step, run, isoTime(clock.now())) })
      return goOn(work)
    }
    if (step.kind === 'finish') return write(work, piecesOf(step.answer), step.answer)
    runs.append(run, step.kind, step.data)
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

  function ask(work: Work, { message, tool }: Step & { kind: 'ask' }) {
    const { run } = work
    work.waits = true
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
    work.waits = false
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
    // After a decision the run goes on, whatever was decided.
    if (work.waits && 'status' in event.data && event.data.status === 'running') {
      work.waits = false
      later(work, 500, () => goOn(work))
    }
  })
}

const handleOf = (file: Step & { kind: 'file' }, run: Run, created_at: string) => ({
  ok: true as const,
  artifact_id: newId(),
  filename: file.filename,
  media_type: file.mediaType,
  size: file.size,
  source_workspace_path: `out/${file.filename}`,
  created_at,
  run_status: run.status,
})
