import type { Parts } from './parts'

/** Starts what the program can do without: one part that fails leaves the others alone. */
export async function bootParts(parts: Parts): Promise<void> {
  const { host, instances, mainWindow, tray } = parts
  const { dictation } = parts.speech
  const { recorder, summaries } = parts.meetings

  await safeBoot('sessions', () => {
    instances.sessions.startAllSessions()
    host.power.onResume(instances.sessions.wakeAllSessions)
  })
  await safeBoot('calendar-alerts', parts.calendarAlerts.startCalendarAlerts)
  await safeBoot('meeting-summaries', () =>
    summaries.initMeetingSummaryOrchestrator(() =>
      mainWindow.sendToMainRenderer('meetings:recordings-changed'),
    ),
  )
  await safeBoot('dictation', dictation.initDictation)
  await safeBoot('meeting-recorder', () => {
    recorder.createMeetingOverlayWindow()
    recorder.initMeetingRecorder()
    host.power.onResume(recorder.handleSystemResume)
    host.power.onSuspend(recorder.handleSystemSuspend)
  })
  await safeBoot('tray', async () => {
    await tray.initTray()
    dictation.onDictationEnabledChanged((isOn) => {
      mainWindow.sendToMainRenderer('speech:dictation-enabled', isOn)
      tray.refreshTray()
    })
  })
}

async function safeBoot(label: string, start: () => void | Promise<void>): Promise<void> {
  try {
    await start()
  } catch (error) {
    console.error(
      `[startup] "${label}" failed to initialize — continuing so the app stays alive and the auto-updater can still recover it`,
      error,
    )
  }
}
