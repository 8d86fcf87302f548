import { isRecord, parseJson, type JsonRecord } from '@shared/json/records'

/** The highest position seen on each channel, from which a new connection resumes. */
export interface EventCursors {
  knowledge: number
  notifications: number
  deployment: number
}

export type EventMessage =
  | { type: 'acknowledged' }
  /** Something on a channel; `cursor` is 0 when the frame tells none. */
  | { type: 'event'; channel: keyof EventCursors; cursor: number; frame: JsonRecord }
  /** The deployment's word on the subscription itself. */
  | { type: 'control'; channel: string; frame: JsonRecord }

/** Understands one text message of the event socket; null for what nobody waits for. */
export function parseEventMessage(text: string): EventMessage | null {
  const frame = parseJson(text)
  if (!isRecord(frame)) return null
  const { type, channel } = frame
  if (type === 'ack') return { type: 'acknowledged' }
  if (type === 'heartbeat') return null
  if (type === 'sync_required' || type === 'error') {
    return { type: 'control', channel: typeof channel === 'string' ? channel : 'unknown', frame }
  }
  if (channel === 'knowledge') {
    return { type: 'event', channel, cursor: knowledgeCursor(frame), frame }
  }
  if (channel === 'notifications' || channel === 'deployment') {
    return { type: 'event', channel, cursor: finiteOrZero(frame.cursor), frame }
  }
  return null
}

const finiteOrZero = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? value : 0

/** Older deployments number knowledge events by the id of their payload, or as text. */
function knowledgeCursor({ cursor, payload }: JsonRecord): number {
  const value = cursor ?? (isRecord(payload) ? payload.id : undefined) ?? 0
  return finiteOrZero(Number(value))
}

export const eventsWsUrl = (baseUrl: string): string => `${baseUrl.replace(/^http/, 'ws')}/events`
