/*
 * Works out how long a turn ran from its presentation record and writes milliseconds as hours,
 * minutes and seconds.
 */
import { safeInteger } from '@shared/json/checks'
import { isTerminalPresentation } from './lifecycle'
import type { TurnPresentationRecord } from './records'

export const isDurationMs = safeInteger()

/** How long a turn took, or has taken so far. */
export function turnDurationMs(
  presentation: TurnPresentationRecord | null | undefined,
  nowMs: number,
): number | null {
  if (!presentation) return null
  if (isDurationMs(presentation.activeDurationMs)) return presentation.activeDurationMs
  const end = isTerminalPresentation(presentation)
    ? Date.parse(presentation.terminalAt ?? '')
    : nowMs
  // A missing or unreadable start gives NaN and so null, while an end before the start counts as
  // 0.
  const duration = end - Date.parse(presentation.executionStartedAt ?? '')
  return Number.isNaN(duration) ? null : Math.max(0, duration)
}

export function formatTurnDuration(milliseconds: number): string {
  // Part seconds are dropped: 3723999 ms is 3723 s and reads `1h 2m 3s`.
  const total = Math.max(0, Math.floor(milliseconds / 1000))
  const hours = Math.floor(total / 3600)
  const minutes = Math.floor((total % 3600) / 60)
  const seconds = total % 60
  if (hours > 0) return `${hours}h ${minutes}m ${seconds}s`
  return minutes > 0 ? `${minutes}m ${seconds}s` : `${seconds}s`
}
