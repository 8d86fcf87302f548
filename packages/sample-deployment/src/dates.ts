import { DAY, isoTime } from './clock.ts'

const isWeekend = (instant: number) => [0, 6].includes(new Date(instant).getUTCDay())

/**
 * The instant about so many days from now. It counts the days on which people work, so that nothing
 * happens on a weekend and what follows each other does so in every week of the year.
 */
export function workday(now: number, days: number): number {
  let day = now
  for (let left = Math.round((Math.abs(days) * 5) / 7); left > 0;) {
    day += Math.sign(days) * DAY
    if (!isWeekend(day)) left -= 1
  }
  return day
}

const ORDINALS = ['first', 'second', 'third', 'fourth']

const formatOf = (options: Intl.DateTimeFormatOptions) =>
  new Intl.DateTimeFormat('en-US', { ...options, timeZone: 'UTC' })
const FORMATS: Record<string, Intl.DateTimeFormat> = {
  short: formatOf({ month: 'short', day: 'numeric' }),
  long: formatOf({ month: 'long', day: 'numeric' }),
  weekday: formatOf({ weekday: 'long' }),
}

/**
 * {{+9}} becomes a short date nine days from now, {{+9 long}} a long one and {{+9 weekday}} its day
 * of the week, {{+9 iso}} the date as computers write it; {{quarter}} and {{Q}} name the launch's quarter.
 */
export function fillDates(text: string, now: number): string {
  const launch = new Date(workday(now, 21))
  const quarter = Math.floor(launch.getUTCMonth() / 3)
  return text
    .replaceAll('{{quarter}}', `${ORDINALS[quarter]} quarter`)
    .replaceAll('{{Q}}', `Q${quarter + 1}`)
    .replace(
      /\{\{([+-]\d+)(?: (long|weekday|iso))?\}\}/g,
      (_match, days: string, style: string = 'short') => {
        const day = workday(now, Number(days))
        return FORMATS[style]?.format(day) ?? isoTime(day).slice(0, 10)
      },
    )
}
