import type { DesktopHost, HostWindow } from '@loomwell/desktop-host'
import type { BridgeHandlers, ChannelsOf } from '../ipc/bridgeHandlers'
import type { AudioServer } from './audioServer'
import type { MeetingBar } from './meetingBar'
import type { Recorder } from './recorder/createRecorder'
import type { RecordingFolders } from './recordings/folders'
import type { RecordingLibrary } from './recordings/library'
import { isRecordingId, requireRecordingId } from './recordings/recordingId'
import type { RecordingRemoval } from './recordings/removal'
import type { Transcriptions } from './recordings/transcriptions'
import { changeSettings, readSettings, type SettingsDeps } from './settings/changeSettings'
import type { Summaries } from './summaries'

const SYSTEM_AUDIO_SETTINGS =
  'x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture'

export interface MeetingHandlerDeps {
  host: Pick<DesktopHost, 'dialogs' | 'links'>
  getMainWindow(): HostWindow | null
  openMeetingSummary(recordingId: string): void
  folders: RecordingFolders
  library: RecordingLibrary
  transcriptions: Transcriptions
  removal: RecordingRemoval
  summaries: Summaries
  recorder: Recorder
  bar: MeetingBar
  audioServer: AudioServer
  settingsDeps: SettingsDeps
}

/** What the recordings page, the settings and the meeting bar ask for. */
export function createMeetingHandlers(
  deps: MeetingHandlerDeps,
): BridgeHandlers<ChannelsOf<'meetings'>> {
  const { host, folders, library, transcriptions, summaries, recorder, bar, settingsDeps } = deps
  const { files } = summaries
  return {
    // Recordings
    'meetings:list': library.list,
    'meetings:get-active': recorder.active,
    'meetings:rename': (_, id, title) => library.rename(id, title),
    'meetings:read-transcript': (_, id) => library.readTranscript(id),
    'meetings:delete': (_, id) => deps.removal.remove(id),
    'meetings:retranscribe': (_, id) => transcriptions.retranscribe(id),
    async 'meetings:import-audio'({ window }) {
      const path = await host.dialogs.openFile(
        {
          title: 'Transcribe audio into a Recording',
          filters: [{ name: 'Audio files', extensions: ['mp3', 'wav', 'm4a'] }],
        },
        window,
      )
      return path === null ? null : transcriptions.importFile(path)
    },
    'meetings:has-file': (_, id) => folders.soundFile(id) !== null,
    async 'meetings:reveal-file'(_, id) {
      const path = folders.soundFile(id)
      if (path !== null) await host.links.revealFile(path)
      return path !== null
    },
    'meetings:get-audio-server': deps.audioServer.info,

    // Summaries
    'meetings:read-summary': (_, id) => files.readSummary(id),
    'meetings:read-action-points': (_, id) => files.readActionPoints(id),
    'meetings:set-action-point-checked': (_, id, index, isDone) =>
      files.checkActionPoint(id, index, isDone),
    'meetings:get-summary-state': (_, id) => summaries.stateOf(id),
    'meetings:retry-summary': (_, id) => summaries.retry(id),

    // Recording
    // A recording that was started from the bar may end with its meeting.
    'meetings:start': ({ window }) => recorder.start(window !== deps.getMainWindow()),
    'meetings:stop': recorder.stop,
    'meetings:retry-mic': (_, id) => recorder.retryMicrophone(requireRecordingId(id)),
    'meetings:dismiss-prompt': recorder.dismissPrompt,
    'meetings:overlay-interaction': bar.noteClick,
    'meetings:open-summary'(_, id) {
      if (!isRecordingId(id)) throw new Error('Meeting Summary navigation is unavailable.')
      recorder.dismissPrompt()
      deps.openMeetingSummary(id)
    },

    // Settings
    'meetings:get-settings': () => readSettings(settingsDeps.settings),
    'meetings:set-settings': (_, changes) => changeSettings(changes, settingsDeps),
    'meetings:open-system-audio-settings': () => host.links.open(SYSTEM_AUDIO_SETTINGS),
  }
}
