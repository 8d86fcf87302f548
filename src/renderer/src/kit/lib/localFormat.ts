const MINUTE_MS = 60_000

/** Writes times as `Intl.DateTimeFormat` does. */
export interface LocalFormat {
  format(time: Date | number): string
}

/**
 * Writes times by the clocks where the person is now. `Intl.DateTimeFormat` by itself stays in the time zone in
 * which it was made, and a window can be open for weeks, also on a journey.
 */
export function localFormat(options: Intl.DateTimeFormatOptions): LocalFormat {
  // Made when a time is written: the first one takes long, and the first screen loads some but shows none.
  let written: Intl.DateTimeFormat | undefined
  return {
    format(time) {
      const date = new Date(time)
      // A deployment may send what is no time, which must not take the whole page with it.
      if (Number.isNaN(date.getTime())) return '—'
      written ??= new Intl.DateTimeFormat(undefined, { ...options, timeZone: 'UTC' })
      return written.format(date.getTime() - date.getTimezoneOffset() * MINUTE_MS)
    },
  }
}

/** The time zone of this computer, which may travel. */
export const systemZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone
