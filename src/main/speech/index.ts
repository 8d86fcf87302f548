import { join } from 'node:path'
import { createComposerSpeech } from './composerSpeech'
import { createConversationSpeech } from './conversation'
import {
  createCaptureSlot,
  createRecordingDiagnostics,
  createSpeechEngine,
  locateEngine,
} from './engine'
import { checkInputPermissions, createDesktopDictation } from './dictation'
import { createSpeechHandlers } from './speechHandlers'
import type { Speech, SpeechDeps } from './types'

export type * from './types'

const unavailable = (): never => {
  throw new Error('Speech is not available in this build.')
}
const nothing = () => {}

/** These reach whoever records; all other news of the engine goes to the main window. */
const WITH_LISTENERS: ReadonlySet<string> = new Set(['audio-level', 'text', 'recording-state'])

/** Meeting recordings are still missing: nothing starts them. */
export function createSpeech(deps: SpeechDeps): Speech {
  const { clock, dataDirectory, resources } = deps
  const diagnostics = createRecordingDiagnostics(() => join(dataDirectory, 'diagnostics'), clock)
  const engine = createSpeechEngine({
    locate: () => locateEngine(resources, deps.host.app.isPackaged),
    modelDirectory: join(dataDirectory, 'speech-models'),
    diagnostics,
    clock,
  })
  engine.onSpeechEvent((event) => {
    if (!WITH_LISTENERS.has(event.event)) {
      deps.getMainWindow()?.send(`speech:${event.event}`, event)
    }
  })
  const slot = createCaptureSlot(engine)
  const composer = createComposerSpeech(engine, slot)
  const conversation = createConversationSpeech({ engine, slot, speechScope: deps.speechScope })
  const dictation = createDesktopDictation({ ...deps, engine, slot, conversation })
  return {
    handlers: {
      ...createSpeechHandlers({ engine, composer, conversation }),
      'speech:setHotkeyConfig': (_, config) => dictation.setHotkeyConfig(config),
      'speech:setDictationEnabled': (_, isOn) => dictation.setDictationEnabled(Boolean(isOn)),
      'speech:checkInputPermissions': () => checkInputPermissions(deps.host.platform),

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
    dictation,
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
    destroyTranscription: engine.destroyTranscription,
  }
}
