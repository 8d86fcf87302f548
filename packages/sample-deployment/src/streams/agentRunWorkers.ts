/*
 * Plays a story for every run that is reported as queued and appends how it ends. Each run under
 * way has one abort controller in `attempts`, and the listener at the end uses it for two cases. A
 * steering message aborts the attempt with a `Steered` reason, which starts the next one, while a
 * run that was finished from elsewhere is aborted without it and simply stops.
 */
import type { Person } from '../data/people.ts'
import { isFinished, type Run } from '../data/runs.ts'
import { createAgent } from '../stories/createAgent.ts'
import { runStoryFor } from '../stories/runs.ts'
import type { World } from '../world.ts'
import { createRunStage } from './agentRunStage.ts'

/** Ends an attempt because somebody told the agent something new. */
class Steered {
  constructor(readonly message: string) {}
}

/** Agents that take up every queued run and work on it until it ends. */
export function startRunWorkers(world: Pick<World, 'clock' | 'data' | 'settings'>) {
  const { chats, person, runs } = world.data
  const attempts = new Map<string, AbortController>()

  const ownerOf = ({ conversation_id }: Run) =>
    person(chats.conversations.find(({ id }) => id === conversation_id)?.user_id ?? '')

  async function work(run: Run, user: Person, attempt = 1, heard?: string): Promise<void> {
    const stopper = new AbortController()
    // Replaces the controller of the attempt before, so that steering always reaches the one now
    // playing.
    attempts.set(run.id, stopper)
    const stage = createRunStage(run, user, attempt, world)
    const engagement = { task: run.task, user, stopped: stopper.signal, attempt }
    const { agent, play } = createAgent(stage, engagement, world)
    const ending = await play(async () => {
      if (attempt === 1) runs.append(run, 'status', { status: 'running' })
      else runs.append(run, 'attempt_reset', { attempt, reason: 'steering' })
      if (heard) await agent.think(`I take this up: ${heard}\n\n`)
      await runStoryFor(run.task)({ ...agent, attach: stage.attach, hurry: stage.used })
    })
    const { reason } = stopper.signal
    // Looked at before the outcome, because a steered attempt must start again and not end the
    // run. The message travels in the abort reason, and the open question is withdrawn before the
    // next attempt begins.
    if (reason instanceof Steered) {
      withdrawQuestion(run)
      return work(run, user, attempt + 1, reason.message)
    }
    // Removed before the last events are appended; otherwise the listener below would abort this
    // attempt upon its own final status.
    attempts.delete(run.id)
    // The run has its final status already from whoever stopped it, so nothing is added.
    if (ending.outcome === 'stopped') return
    if (ending.outcome === 'succeeded') {
      runs.append(run, 'result', { final_response: stage.result })
    }
    if (ending.outcome === 'failed') {
      const { kind: code, message } = ending
      runs.append(run, 'error', { code, message, retryable: false })
    }
    // Comes after the result or the error, so both are among the events when the run is reported
    // as ended.
    runs.append(run, 'status', { status: ending.outcome })
  }

  /** Takes back a question that the new attempt may never ask. */
  function withdrawQuestion(run: Run) {
    // The newest approval is the open one as long as the run waits. It is appended again with the
    // same data and another state, which keeps its id, and the run goes back to running.
    const asked = runs.events(run.id).findLast(({ kind }) => kind === 'approval')
    if (run.status !== 'waiting_for_approval' || !asked || !('approval_id' in asked.data)) return
    runs.append(run, 'approval', { ...asked.data, state: 'superseded' })
    runs.append(run, 'status', { status: 'running' })
  }

  runs.onEvent((run, { data, kind }) => {
    if ('status' in data && data.status === 'queued') void work(run, ownerOf(run))
    const attempt = attempts.get(run.id)
    // Steering a run that has no attempt under way does nothing here.
    if (kind === 'steering' && 'message' in data) attempt?.abort(new Steered(data.message))
    else if (isFinished(run.status)) attempt?.abort()
  })
}
