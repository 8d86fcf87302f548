import { counted } from '@shared/text/counted'
import type { LiveActivity } from '../activities/liveActivity'
import type { TurnWorkItem } from '../turnWork/records'

/** As deployments announce another attempt: "… Retrying in 12 seconds... attempt 2/5." */
const ANNOUNCEMENT =
  /^([^]*(?:retrying|waiting) in )(\d+(?:\.\d+)?) seconds?(\.\.\. attempt \d+\/\d+\.)$/i

function secondsLeft(seconds: number, sinceMs: number, nowMs: number): string {
  const left = Math.max(0, Math.ceil(seconds - Math.max(0, nowMs - sinceMs) / 1000))
  return counted(left, 'second')
}

function countDown(message: string, sinceMs: number, nowMs: number): string {
  const [, before, seconds, after] = ANNOUNCEMENT.exec(message) ?? []
  return before ? `${before}${secondsLeft(Number(seconds), sinceMs, nowMs)}${after}` : message
}

/** Whether an activity announces when the agent tries again. */
export const isRetryCountdown = ({ kind, createdAtMs, message }: LiveActivity): boolean =>
  kind === 'warning' && createdAtMs !== undefined && ANNOUNCEMENT.test(message)

/** The message of an activity, with the seconds that are left until the next attempt. */
export const retryCountdownMessage = (activity: LiveActivity, nowMs: number): string =>
  isRetryCountdown(activity)
    ? countDown(activity.message, activity.createdAtMs ?? nowMs, nowMs)
    : activity.message

/** The same for a piece of a turn's work, which may tell the wait beside its text. */
export function retryCountdownText(item: TurnWorkItem, nowMs: number): string {
  const { text = '', createdAtMs, retryAfterSeconds } = item
  if (!text || createdAtMs === undefined) return text
  if (retryAfterSeconds === undefined) return countDown(text, createdAtMs, nowMs)
  const status = item.retryStatus === 'waiting' ? 'Waiting' : 'Retrying'
  return `${text} · ${status} in ${secondsLeft(retryAfterSeconds, createdAtMs, nowMs)}...`
}
