import type { Parts } from './parts'

/** Starts what the program can do without: one part that fails leaves the others alone. */
export async function bootParts(parts: Parts): Promise<void> {
  const { calendarAlerts, host, instances, mainWindow, running, timeZone, tray } = parts
  const { dictation, resumeDictation } = parts.speech
  const { recorder, summaries } = parts.meetings

  await safeBoot('sessions', () => {
    instances.sessions.startAllSessions()
    host.power.onResume(instances.sessions.wakeAllSessions)
  })
  await safeBoot('time-zone', () => running.start(timeZone))
  await safeBoot('calendar-alerts', () => running.start(calendarAlerts))
  await safeBoot('meeting-summaries', () => running.start(summaries))
  await safeBoot('dictation', () => {
    running.start(dictation)
    if (host.app.startsHidden) resumeDictation()
  })
  await safeBoot('meeting-recorder', () => running.start(recorder))
  await safeBoot('tray', async () => {
    await tray.show()
    dictation.onDictationEnabledChanged((isOn) => {
      mainWindow.sendToMainRenderer('speech:dictation-enabled', isOn)
      tray.refresh()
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
