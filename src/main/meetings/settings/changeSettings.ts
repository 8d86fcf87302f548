import type { MeetingSettings } from '@shared/bridge'
import { flag } from '@shared/json/checks'
import { recordOf } from '@shared/json/records'
import type { SummaryBackends } from '../summaries'
import { isRetention, type SettingsFile } from './settingsFile'

export interface SettingsDeps {
  settings: SettingsFile
  backends: Pick<SummaryBackends, 'choose' | 'establish'>
  pruneAudio(): void
  resumeSummaries(): void
  updateDetection(): void
}

export function readSettings(settings: SettingsFile): MeetingSettings {
  const { audioRetentionDays, keepAudio, detectionEnabled, automaticSummaries } = settings.get()
  const { summaryBackendInstanceId } = settings.get()
  return {
    audioRetentionDays,
    keepAudio,
    detectionEnabled,
    automaticSummaries,
    ...(summaryBackendInstanceId && { summaryBackendInstanceId }),
  }
}

/** Checks and stores the changes of a page, then applies them. */
export function changeSettings(changes: unknown, deps: SettingsDeps): void {
  const { settings, backends } = deps
  const before = settings.get()
  const wanted = recordOf(changes)
  const backend =
    typeof wanted.summaryBackendInstanceId === 'string'
      ? backends.choose(wanted.summaryBackendInstanceId)
      : {}
  const days =
    'audioRetentionDays' in wanted ? wanted.audioRetentionDays : before.audioRetentionDays
  if (!isRetention(days)) {
    throw new Error('Audio retention must be a positive whole number of days.')
  }
  const switched = (name: 'keepAudio' | 'detectionEnabled' | 'automaticSummaries') => {
    const value = wanted[name]
    return flag(value) ? value : before[name]
  }
  settings.change({
    audioRetentionDays: days,
    keepAudio: switched('keepAudio'),
    detectionEnabled: switched('detectionEnabled'),
    automaticSummaries: switched('automaticSummaries'),
    ...backend,
  })

  if (days !== before.audioRetentionDays) deps.pruneAudio()
  if (settings.get().automaticSummaries) backends.establish()
  const now = settings.get()
  if (
    now.automaticSummaries !== before.automaticSummaries ||
    now.summaryBackendInstanceId !== before.summaryBackendInstanceId
  ) {
    deps.resumeSummaries()
  }
  if (now.detectionEnabled !== before.detectionEnabled) deps.updateDetection()
}
