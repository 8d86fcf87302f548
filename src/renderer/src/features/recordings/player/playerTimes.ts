/** "12:30"; hours count as minutes. */
export function formatTime(seconds: number): string {
  if (!Number.isFinite(seconds) || seconds < 0) return '0:00'
  const whole = Math.floor(seconds)
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}

/** Seconds; 0 while nobody knows. The player itself knows best, but only once it has looked at the file. */
export const playerDuration = (ofElement: number, durationMs = 0): number =>
  [ofElement, durationMs / 1000].find((each) => Number.isFinite(each) && each > 0) ?? 0
