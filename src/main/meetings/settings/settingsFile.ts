import type { MeetingSettings } from '@shared/bridge'
import { flag, safeInteger, type Check } from '@shared/json/checks'
import { recordOf, textOf } from '@shared/json/records'
import { readJsonFile, writeJsonFile } from '../../files/jsonFile'

/** Address and user identify the deployment after a person has signed out and in again. */
interface StoredSettings extends MeetingSettings {
  summaryBackendBaseUrl?: string
  summaryBackendUserId?: string
}

export const isRetention = safeInteger(1)

/** The only place that reads and writes what people decided about meetings. */
export interface SettingsFile {
  get(): Readonly<StoredSettings>
  change(changes: Partial<StoredSettings>): void
}

export function openSettingsFile(path: string): SettingsFile {
  let settings = parseSettings(readJsonFile(path))
  return {
    get: () => settings,
    change(changes) {
      const changed = { ...settings, ...changes }
      writeJsonFile(path, changed, { indented: true })
      settings = changed
    },
  }
}

function parseSettings(content: unknown): StoredSettings {
  const known = recordOf(content)
  const sound = <T>(value: unknown, check: Check<T>, fallback: T) =>
    check(value) ? value : fallback
  const filled = (value: unknown) => textOf(value)?.trim() || undefined
  return {
    audioRetentionDays: sound(known.audioRetentionDays, isRetention, 30),
    keepAudio: sound(known.keepAudio, flag, true),
    detectionEnabled: sound(known.detectionEnabled, flag, false),
    automaticSummaries: sound(known.automaticSummaries, flag, true),
    summaryBackendInstanceId: filled(known.summaryBackendInstanceId),
    summaryBackendBaseUrl: filled(known.summaryBackendBaseUrl),
    summaryBackendUserId: filled(known.summaryBackendUserId),
  }
}
