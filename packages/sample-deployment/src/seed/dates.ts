import { DAY } from '../clock.ts'

/** The instant so many days from now, moved off a weekend, when nobody here works. */
export function workday(now: number, days: number): number {
  const day = now + days * DAY
  const weekday = new Date(day).getUTCDay()
  return day + (weekday === 6 ? 2 : weekday === 0 ? 1 : 0) * DAY
}

const ORDINALS = ['first', 'second', 'third', 'fourth']

/** {{+9}} becomes a short date nine days from now, {{+9 long}} a long one, {{quarter}} the launch's quarter. */
export function fillDates(text: string, now: number): string {
  const launch = new Date(workday(now, 21))
  const quarter = Math.floor(launch.getUTCMonth() / 3)
  return text
    .replaceAll('{{quarter}}', `${ORDINALS[quarter]} quarter`)
    .replaceAll('{{Q}}', `Q${quarter + 1}`)
    .replace(/\{\{([+-]\d+)( long)?\}\}/g, (_match, days: string, long?: string) =>
      new Intl.DateTimeFormat('en-US', {
        month: long ? 'long' : 'short',
        day: 'numeric',
        timeZone: 'UTC',
      }).format(workday(now, Number(days))),
    )
}
