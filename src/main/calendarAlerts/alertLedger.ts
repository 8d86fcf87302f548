import { existsSync, readFileSync } from 'node:fs'
import { recordOf } from '@shared/json/records'
import { writeJsonFile } from '../files/jsonFile'

export const LEDGER_FILE = 'calendar-alerts.json'

/** Remembers what was announced until it has begun, also when the program starts again. */
export interface AlertLedger {
  has(key: string): boolean
  /** Throws when the file cannot be written; the ledger then stays as it was. */
  add(key: string, expiry: number, now: number): void
}

/** Throws when the file cannot be read: without it every event would be announced again. */
export function openAlertLedger(path: string): AlertLedger {
  const content: unknown = existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')) : {}
  let alerts = new Map<string, number>()
  for (const [key, expiry] of Object.entries(recordOf(content))) {
    if (typeof expiry === 'number' && Number.isFinite(expiry)) alerts.set(key, expiry)
  }
  return {
    has: (key) => alerts.has(key),
    add(key, expiry, now) {
      const ahead = [...alerts].filter(([, other]) => other > now)
      const next = new Map([...ahead, [key, expiry]])
      writeJsonFile(path, Object.fromEntries(next))
      alerts = next
    },
  }
}
