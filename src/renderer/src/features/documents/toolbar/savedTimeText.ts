const MINUTE = 60
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** How long ago something was saved; both times in milliseconds since the epoch. */
export function savedTimeText(savedAt: number, now: number): string {
  const seconds = Math.floor((now - savedAt) / 1000)
  if (seconds < 5) return 'just now'
  if (seconds < MINUTE) return `${seconds}s ago`
  if (seconds < HOUR) return `${Math.floor(seconds / MINUTE)}m ago`
  if (seconds < DAY) return `${Math.floor(seconds / HOUR)}h ago`
  return new Date(savedAt).toLocaleDateString()
}
