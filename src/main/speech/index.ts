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

export { SpeechEngineError } from './engine'
export type * from './types'

/** These reach whoever records; all other news of the engine goes to the main window. */
const WITH_LISTENERS: ReadonlySet<string> = new Set(['audio-level', 'text', 'recording-state'])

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
      'speech:checkInputPermissions': () => checkInputPermissions(deps.host, dictation),
    },
    dictation,
    engine,
    diagnostics,
    destroyTranscription: engine.destroyTranscription,
  }
}
