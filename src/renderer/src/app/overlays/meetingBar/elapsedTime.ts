export interface ElapsedTime {
  /** Two short lines. */
  shown: string
  spoken: string
}

export function formatElapsed(ms: number): ElapsedTime {
  const total = Math.max(0, Math.floor(ms / 1000))
  const hours = Math.floor(total / 3600)
  const minutes = Math.floor(total / 60) % 60
  const seconds = total % 60
  const count = (value: number, unit: string) => `${value} ${unit}${value === 1 ? '' : 's'}`
  const words = [count(minutes, 'minute'), count(seconds, 'second')]
  if (hours > 0) words.unshift(count(hours, 'hour'))
  return {
    shown: hours > 0 ? `${hours}h\n${minutes}m` : `${minutes}m\n${seconds}s`,
    spoken: `Recording elapsed time: ${words.join(', ')}`,
  }
}
