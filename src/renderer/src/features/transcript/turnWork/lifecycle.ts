/*
 * Reduces the names deployments use for a turn's state to six lifecycles and tells whether a turn
 * is over.
 */
import { wordKey } from '../activities/values'
import type { TurnLifecycle, TurnPresentationRecord } from './records'

const LIFECYCLES: ReadonlyMap<string, TurnLifecycle> = new Map(
  Object.entries<TurnLifecycle>({
    accepted: 'accepted',
    running: 'running',
    waiting: 'waiting',
    succeeded: 'succeeded',
    complete: 'succeeded',
    completed: 'succeeded',
    success: 'succeeded',
    failed: 'failed',
    error: 'failed',
    failure: 'failed',
    stopped: 'stopped',
    stop: 'stopped',
    cancelled: 'stopped',
    canceled: 'stopped',
  }),
)

/**
 * An unknown name counts as `accepted`, which is not terminal.
 */
export const normalizeLifecycle = (lifecycle: unknown): TurnLifecycle =>
  LIFECYCLES.get(wordKey(lifecycle)) ?? 'accepted'

export const isTerminalLifecycle = (lifecycle: TurnLifecycle): boolean =>
  lifecycle === 'succeeded' || lifecycle === 'failed' || lifecycle === 'stopped'

/**
 * An end time is enough, so a turn with the unknown status `done` and a finish time is over.
 */
export const isTerminalPresentation = (presentation: TurnPresentationRecord): boolean =>
  isTerminalLifecycle(presentation.lifecycle) || presentation.terminalAt !== null
