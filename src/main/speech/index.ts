import { join } from 'node:path'
import { text } from '@shared/json/checks'
import { isRecord } from '@shared/json/records'
import { readJsonFile, writeJsonFile } from '../files/jsonFile'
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
  const choices = openChoices(join(dataDirectory, 'dictation.json'))
  /** Somebody has used the switch in the tray while there was no window, which remembers another answer. */
  let isNewsForWindow = false
  dictation.onDictationEnabledChanged((isOn) => {
    choices.keep('isOn', isOn)
    isNewsForWindow = deps.getMainWindow() === null
  })
  const handlers = createSpeechHandlers({ engine, composer, conversation })
  return {
    handlers: {
      ...handlers,
      'speech:setSelectedModel'(caller, modelId) {
        choices.keep('modelId', modelId)
        return handlers['speech:setSelectedModel'](caller, modelId)
      },
      'speech:setInputDevice'(caller, deviceId) {
        choices.keep('deviceId', deviceId)
        return handlers['speech:setInputDevice'](caller, deviceId)
      },
      'speech:setHotkeyConfig'(_, config) {
        choices.keep('hotkey', config)
        dictation.setHotkeyConfig(config)
      },
      'speech:setDictationEnabled'({ window }, isOn) {
        if (isNewsForWindow) window.send('speech:dictation-enabled', dictation.isDictationEnabled())
        else dictation.setDictationEnabled(Boolean(isOn))
        isNewsForWindow = false
      },
      'speech:checkInputPermissions': () => checkInputPermissions(deps.host, dictation),
    },
    dictation,
    resumeDictation() {
      const { isOn, hotkey, modelId, deviceId } = choices.all()
      if (isOn !== true) return
      // Whoever dictates hears what is wrong.
      const ignore = () => undefined
      if (text(modelId)) engine.sendRequest('set-selected-model', { modelId }).catch(ignore)
      if (text(deviceId)) engine.sendRequest('set-input-device', { deviceId }).catch(ignore)
      dictation.setHotkeyConfig(hotkey)
      dictation.setDictationEnabled(true)
    },
    engine,
    diagnostics,
    destroyTranscription: engine.destroyTranscription,
  }
}

/** What pages have chosen, for a start without any of them. */
function openChoices(path: string) {
  const stored = readJsonFile(path)
  let choices = isRecord(stored) ? stored : {}
  return {
    all: () => choices,
    keep(name: string, value: unknown) {
      const before = JSON.stringify(choices)
      choices = { ...choices, [name]: value }
      if (JSON.stringify(choices) === before) return
      try {
        writeJsonFile(path, choices)
      } catch (error) {
        console.warn('[dictation] a choice could not be kept for the next start', error)
      }
    },
  }
}
