/*
 * Keeps the queue in which one task runs at a time, and decides by growing request numbers which
 * writes are still wanted.
 */
import type { SessionTask } from './state'
import { canWrite, type SessionStep } from './step'

export type WriteTask = Extract<SessionTask, { type: 'write' }>

/**
 * After a failure with refusedRequest 4, request 4 is dropped and 5 goes ahead.
 */
export const isWanted = (step: SessionStep, { request }: WriteTask): boolean =>
  step.session.draft !== null && canWrite(step) && request > step.session.refusedRequest

export function startTask({ session, call }: SessionStep, task: SessionTask): void {
  session.waiting = [...session.waiting, task]
  call('startNextTask')
}

export function askForWrite(step: SessionStep, onEnd?: (isStored: boolean) => void): void {
  step.session.lastRequest += 1
  step.call('stopWaiting')
  startTask(step, { type: 'write', request: step.session.lastRequest, onEnd })
}

export function endTask(step: SessionStep): void {
  const { session, call } = step
  const { task } = session
  session.task = null
  session.isSaving = false
  // A resolution or load that still waits keeps the flag, so that no second one can be asked for.
  session.isResolving = session.waiting.some(({ type }) => type === 'resolve' || type === 'load')
  // Whoever asked for it has typed more meanwhile.
  const isLeftBehind = task?.type === 'write' && task.onEnd && session.isAutomatic
  // Goes back to the front with its old number, and its asker is told only once nothing is left to
  // write or writing is no longer possible.
  if (isLeftBehind && isWanted(step, task)) session.waiting = [task, ...session.waiting]
  else if (task?.onEnd) call('tellEnd', task.onEnd, !session.draft && !session.resolve)
  call('startNextTask')
}
