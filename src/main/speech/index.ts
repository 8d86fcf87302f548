import type { Speech, SpeechDeps } from './types'

export type * from './types'

const unavailable = (): never => {
  throw new Error('Speech is not available in this build.')
}
const nothing = () => {}

/** This build has no speech engine: nothing records, dictation stays off, there are no recordings. */
export function createSpeech(_deps: SpeechDeps): Speech {
  return {
    handlers: {
      'speech:conversation-register': (_, generation) => {
        if (generation !== null)
          throw new Error('Calendar microphone is unavailable in this window.')
      },
      'speech:conversation-action': unavailable,
      'speech:listInputDevices': () => ({ devices: [] }),
      'speech:listModels': () => ({ models: [] }),
      'speech:downloadModel': unavailable,
      'speech:deleteModel': unavailable,
      'speech:setSelectedModel': unavailable,
      'speech:setMeetingModel': unavailable,
      'speech:setInputDevice': unavailable,
      'speech:getState': unavailable,
      'speech:startRecording': unavailable,
      'speech:stopRecording': unavailable,
      'speech:cancel': nothing,
      'speech:preload': unavailable,
      'speech:setHotkeyConfig': nothing,
      'speech:setDictationEnabled': (_, isOn) => (isOn ? unavailable() : undefined),
      'speech:checkInputPermissions': () => ({ accessibility: true, inputMonitoring: true }),

      'meetings:import-audio': unavailable,
      'meetings:has-file': () => false,
      'meetings:reveal-file': () => false,
      'meetings:list': () => [],
      'meetings:get-active': () => null,
      'meetings:read-transcript': unavailable,
      'meetings:rename': unavailable,
      'meetings:read-summary': () => null,
      'meetings:read-action-points': () => null,
      'meetings:set-action-point-checked': unavailable,
      'meetings:get-summary-state': unavailable,
      'meetings:retry-summary': unavailable,
      'meetings:delete': unavailable,
      'meetings:start': unavailable,
      'meetings:stop': nothing,
      'meetings:retranscribe': unavailable,
      'meetings:get-settings': unavailable,
      'meetings:set-settings': unavailable,
      'meetings:open-system-audio-settings': unavailable,
      'meetings:get-audio-server': unavailable,
      'meetings:retry-mic': unavailable,
      'meetings:overlay-interaction': nothing,
      'meetings:open-summary': unavailable,
      'meetings:dismiss-prompt': nothing,
    },
    dictation: {
      createOverlayWindow: nothing,
      destroyOverlay: nothing,
      initDictation: nothing,
      disposeDictation: nothing,
      isDictationEnabled: () => false,
      setDictationEnabled: nothing,
      onDictationEnabledChanged: () => nothing,
      copyLastDictation: nothing,
    },
    recorder: {
      createMeetingOverlayWindow: nothing,
      destroyMeetingOverlayWindow: nothing,
      initMeetingRecorder: nothing,
      disposeMeetingRecorder: nothing,
      handleSystemSuspend: nothing,
      handleSystemResume: nothing,
      isRecordingOrFinalizing: () => false,
      stopRecording: async () => {},
      getFinalizeInFlight: () => null,
      shouldSuppressMainWindowActivation: () => false,
    },
    summaries: {
      initMeetingSummaryOrchestrator: nothing,
      disposeMeetingSummaryOrchestrator: nothing,
    },
    audioServer: { startRecordingServer: async () => {}, stopRecordingServer: nothing },
    destroyTranscription: nothing,
  }
}
