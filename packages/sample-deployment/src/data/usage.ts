import { DAY } from '../clock.ts'
import { stableId } from '../ids.ts'
import type { Person } from './people.ts'

/** Calendar days of the deployment, such as 2026-05-04; `end` is the day after the last one. */
export interface Days {
  start: string
  end: string
}

export const addDays = (date: string, days: number): string =>
  new Date(Date.parse(date) + days * DAY).toISOString().slice(0, 10)

/** Swedes write dates as computers do. */
export const dateIn = (timezone: string, instant: number): string =>
  new Intl.DateTimeFormat('sv-SE', { timeZone: timezone, dateStyle: 'short' }).format(instant)

/** Somebody, or something that nobody can be named for any more, and how much they do on a usual day. */
export interface Consumer {
  user: { id: string | null; label: string; is_active: boolean }
  turnsADay: number
}

/** Whoever has helped the team for a while. Two of them each do exactly as much as the other. */
const HELPERS =
  'Ada Abel,Bo Berg,Chidi Costa,Dana Dahl,Emil Endo,Fatou Fuchs,Goran Ghali,Hana Ito,Ivo Jovic,Jin Kim,Karim Lund,Lea Marin,Mina Novak,Noor Olsen,Olu Park,Pia Quist,Quin Rossi,Rosa Silva,Sami Torres,Tove Ueda,Uma Vogel,Vera Weiss,Wim Xu,Yara Zorn'

export function consumersAmong(people: readonly Person[]): Consumer[] {
  const staff = people.map(({ id, email, full_name, is_active }, index) => ({
    user: { id, label: full_name ?? email, is_active },
    turnsADay: Math.max(1, 24 - 5 * index),
  }))
  const helpers = HELPERS.split(',').map((label, index) => ({
    user: { id: stableId(`helper ${label}`), label, is_active: index % 4 !== 3 },
    turnsADay: Math.max(0, 8 - Math.floor(index / 2)),
  }))
  const unattributed = ['Deleted user', 'Unattributed usage'].map((label) => ({
    user: { id: null, label, is_active: false },
    turnsADay: 2,
  }))
  return [...staff, ...helpers, ...unattributed].sort((one, other) =>
    one.user.label.localeCompare(other.user.label),
  )
}

/** Few work on weekends, and no two weeks are the same. */
export function turnsOn(date: string, { turnsADay }: Consumer): number {
  const day = Date.parse(date) / DAY
  const isWeekend = [0, 6].includes(new Date(day * DAY).getUTCDay())
  const mood = Math.sin(day * 12.9898) ** 2
  return Math.round(turnsADay * (isWeekend ? 0.1 : 0.5 + mood))
}
