import { join } from 'node:path'
import { openChoices } from './choices'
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
  const choices = openChoices(join(dataDirectory, 'speech.json'))
  const engine = createSpeechEngine({
    locate: () => locateEngine(resources, deps.host.app.isPackaged),
    modelDirectory: join(dataDirectory, 'speech-models'),
    diagnostics,
    choices,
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
  dictation.onDictationEnabledChanged((isOn) => choices.set('isOn', isOn))
  return {
    handlers: {
      ...createSpeechHandlers({ engine, composer, conversation }),
      'speech:setHotkeyConfig'(_, config) {
        choices.set('hotkey', config)
        dictation.setHotkeyConfig(config)
      },
      'speech:setDictationEnabled'({ window }, isOn, isRemembered) {
        // The tray may have switched it since, while there was no page to remember that.
        if (!isRemembered || choices.get('isOn') === undefined) choices.set('isOn', Boolean(isOn))
        const isWanted = choices.get('isOn') === true
        dictation.setDictationEnabled(isWanted)
        if (isWanted !== isOn) window.send('speech:dictation-enabled', isWanted)
      },
      'speech:checkInputPermissions': () => checkInputPermissions(deps.host, dictation),
    },
    dictation,
    resumeDictation() {
      dictation.setHotkeyConfig(choices.get('hotkey'))
      if (choices.get('isOn') === true) dictation.setDictationEnabled(true)
    },
    engine,
    diagnostics,
    destroyTranscription: engine.destroyTranscription,
  }
}
