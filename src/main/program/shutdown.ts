import type { Parts } from './parts'

/** How long the end of the program waits for refresh tokens that are being exchanged. */
const SESSION_PATIENCE_MS = 5000

/** Ends every part, in an order in which none misses another. */
export async function shutDown(parts: Parts): Promise<void> {
  const { calendarAlerts, drafts, instances, localFolders, running, speech } = parts
  const { timeZone, tray, updater } = parts
  const { dictation } = speech
  const { audioServer, recorder, summaries } = parts.meetings
  const steps: (() => void | Promise<void>)[] = [
    drafts.save,
    // Agents don't go on in the folders of a person who has quit, however long the rest takes.
    () => running.end(localFolders),
    tray.remove,
    speech.destroyTranscription,
    () => running.end(dictation),
    () => running.end(recorder),
    () => running.end(summaries),
    () => running.end(updater),
    () => running.end(audioServer),
    () => running.end(calendarAlerts),
    () => running.end(timeZone),
    () => instances.sessions.stopAllSessions(SESSION_PATIENCE_MS),
  ]

  for (const end of steps) {
    try {
      await end()
    } catch (error) {
      console.error('[index] a part of the program did not end cleanly', error)
    }
  }
}
