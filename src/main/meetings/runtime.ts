import { join } from 'node:path'
import type { BridgeEventChannel, BridgeEvents, RecordingStateEvent } from '@shared/bridge'
import { sendToWindow } from '../windows/messages'
import { createAudioServer } from './audioServer'
import { createDetection } from './detection'
import { createMeetingHandlers } from './handlers'
import { createMeetingBar } from './meetingBar'
import { createRecorder } from './recorder/createRecorder'
import { createRecordingFolders } from './recordings/folders'
import { createTranscriptionJobs } from './recordings/jobs'
import { createRecordingLibrary } from './recordings/library'
import { createRemoval } from './recordings/removal'
import { createTranscriptions } from './recordings/transcriptions'
import { openSettingsFile } from './settings/settingsFile'
import { createSummaries, createSummaryBackends } from './summaries'
import type { Meetings, MeetingsDeps } from './types'

/** Creates and connects everything that has to do with meetings. */
export function createMeetings(deps: MeetingsDeps): Meetings {
  const { host, clock, dataDirectory, instances, getMainWindow, openMeetingSummary } = deps
  const { engine, diagnostics, dictation } = deps.speech
  const { power, dialogs } = host

  function tellMainWindow<Channel extends BridgeEventChannel>(
    channel: Channel,
    ...payload: BridgeEvents[Channel]
  ) {
    const window = getMainWindow()
    if (window) sendToWindow(window, channel, ...payload)
  }
  const pushState = (event: RecordingStateEvent) =>
    tellMainWindow('meetings:recording-state', event)
  const onChanged = () => tellMainWindow('meetings:recordings-changed')

  const folders = createRecordingFolders(dataDirectory, clock)
  const jobs = createTranscriptionJobs()
  const settings = openSettingsFile(join(dataDirectory, 'meeting-settings.json'))
  const backends = createSummaryBackends(instances, settings)
  const summaries = createSummaries({
    journalPath: join(dataDirectory, 'meeting-summary-journal.json'),
    instances,
    settings,
    backends,
    folders,
    clock,
    onChanged,
    isBeingRemoved: (id) => removal.isUnderWay(id),
  })
  const bar = createMeetingBar({
    host,
    clock,
    diagnostics,
    onRecordRequested: () =>
      recorder
        .start(true)
        .catch((error) => console.error('[meetingRecorder] cannot record', error)),
    onRecordingOpened: openMeetingSummary,
  })
  const shared = { folders, jobs, settings, summaries, engine, clock, power, pushState, onChanged }
  const recorder = createRecorder({
    ...shared,
    bar,
    dialogs,
    diagnostics,
    getMainWindow,
    openDictationSettings: deps.openDictationSettings,
    isDictating: dictation.isDictationCapturing,
    report: (recordingId, title, body) =>
      void host.notifications.show({
        title,
        body,
        onClick: () => openMeetingSummary(recordingId),
      }),
  })
  const { isLive } = recorder
  const removal = createRemoval({ ...shared, isLive })
  const library = createRecordingLibrary({
    ...shared,
    isBusy: (id) => isLive(id) || removal.isUnderWay(id) || jobs.kindOf(id) !== undefined,
    summaryOf: summaries.describe,
  })
  const transcriptions = createTranscriptions({
    ...shared,
    isLive,
    isDeleting: (id) => removal.isUnderWay(id) || summaries.isDeleting(id),
  })
  const detection = createDetection({
    engine,
    clock,
    isWanted: () => settings.get().detectionEnabled,
  })
  const audioServer = createAudioServer(folders)
  dictation.onDictationSessionEnded(recorder.ignoreDictation)

  let hasPrimedSystemAudio = false
  /** On macOS a person is asked once before a program may hear what the computer plays. */
  function primeSystemAudio() {
    if (host.platform !== 'darwin' || hasPrimedSystemAudio) return
    hasPrimedSystemAudio = true
    engine
      .sendRequest('prime-system-audio-permission')
      .catch((error) => console.warn('[meetingRecorder] system audio was not asked for', error))
  }

  return {
    handlers: createMeetingHandlers({
      host,
      getMainWindow,
      openMeetingSummary,
      folders,
      library,
      transcriptions,
      removal,
      summaries,
      recorder,
      bar,
      audioServer,
      settingsDeps: {
        settings,
        backends,
        pruneAudio: library.pruneAudio,
        resumeSummaries: summaries.resume,
        updateDetection() {
          detection.update()
          if (settings.get().detectionEnabled) {
            bar.open()
            primeSystemAudio()
          } else if (recorder.isAsking()) recorder.dismissPrompt()
        },
      },
    }),
    recorder: {
      start() {
        if (settings.get().detectionEnabled) bar.open()
        const endings = [
          library.start(),
          detection.start(),
          power.onResume(recorder.resume),
          power.onSuspend(recorder.suspend),
          recorder.dispose,
          bar.close,
        ]
        return () => endings.forEach((end) => end())
      },
      isRecordingOrFinalizing: () => recorder.active() !== null,
      stopRecording: recorder.stop,
      getFinalizeInFlight: recorder.finishing,
      shouldSuppressMainWindowActivation: bar.wasJustClicked,
    },
    summaries,
    audioServer,
  }
}
