import type { HotkeyConfig, LoomwellBridge, SpeechModel } from '@shared/bridge'
import { having, listOf, number, oneOf, text, type Check } from '@shared/json/checks'
import type { StoredValues } from '@renderer/kit/lib/storedValues'

/** The window hears this event when somebody has chosen, installed or removed a model. */
export const SPEECH_MODEL_CHANGED = 'loomwell:speech-model-changed'

/** The window hears this event when the switch or the keys of dictation have changed. */
export const DICTATION_CHANGED = 'loomwell:speech-hotkey-changed'

/** Each names what somebody has chosen. A choice stays stored while it cannot be used. */
export const SELECTED_MODEL_KEY = 'loomwell.speech.model.v1'
export const MEETING_MODEL_KEY = 'loomwell.speech.meetingModel.v1'
/** Absent: whatever microphone the system uses. */
export const INPUT_DEVICE_KEY = 'loomwell.speech.inputDevice.v1'
const HOTKEY_KEY = 'loomwell.speech.hotkey.v1'
const DICTATION_ENABLED_KEY = 'loomwell.speech.dictation.enabled.v1'

const DEFAULT_HOTKEY: HotkeyConfig = {
  keys: ['ControlLeft', 'AltLeft'],
  mode: 'hold',
  minHoldMs: 150,
}

const isKey = (value: unknown): value is string | number => text(value) || number(value)

const isHotkey: Check<HotkeyConfig> = having({
  keys: listOf(isKey),
  mode: oneOf(['hold', 'toggle']),
  minHoldMs: number,
})

export function loadDictationHotkey(values: StoredValues): HotkeyConfig {
  const stored = values.readJson(HOTKEY_KEY)
  return isHotkey(stored) ? stored : DEFAULT_HOTKEY
}

export const saveDictationHotkey = (values: StoredValues, hotkey: HotkeyConfig): void =>
  values.writeJson(HOTKEY_KEY, hotkey)

export const loadDictationEnabled = (values: StoredValues): boolean =>
  values.readJson(DICTATION_ENABLED_KEY) === true

export const saveDictationEnabled = (values: StoredValues, isOn: boolean): void =>
  values.writeJson(DICTATION_ENABLED_KEY, isOn)

type SpeechBridge = Pick<
  LoomwellBridge['speech'],
  | 'listModels'
  | 'setSelectedModel'
  | 'setMeetingModel'
  | 'setInputDevice'
  | 'setHotkeyConfig'
  | 'setDictationEnabled'
>

/** The page remembers what the person has chosen, and tells the main process with every start. */
export async function pushSpeechSettings(speech: SpeechBridge, values: StoredValues) {
  await Promise.all([
    quietly(() => speech.setDictationEnabled(loadDictationEnabled(values), true)),
    quietly(() => speech.setHotkeyConfig(loadDictationHotkey(values))),
    quietly(() => pushSelectedModels(speech, values)),
    quietly(() => pushInputDevice(speech, values)),
  ])
}

/** A model that is not installed, or no longer, stays chosen but cannot be used. */
function chosenModel(models: readonly SpeechModel[], values: StoredValues, key: string) {
  const chosen = values.readText(key)
  return models.some(({ id, state }) => id === chosen && state === 'ready') ? chosen : null
}

async function pushSelectedModels(speech: SpeechBridge, values: StoredValues) {
  // Whoever never set up speech needs no engine, and the first question would start it.
  if (!values.readText(MEETING_MODEL_KEY) && !values.readText(SELECTED_MODEL_KEY)) return
  const { models } = await speech.listModels()
  const meetingModel = chosenModel(models, values, MEETING_MODEL_KEY)
  const selectedModel = chosenModel(models, values, SELECTED_MODEL_KEY)
  if (meetingModel) await quietly(() => speech.setMeetingModel(meetingModel))
  if (selectedModel) await quietly(() => speech.setSelectedModel(selectedModel))
}

/** The speech engine uses the system's microphone for as long as the chosen one is not plugged in. */
async function pushInputDevice(speech: SpeechBridge, values: StoredValues) {
  const chosen = values.readText(INPUT_DEVICE_KEY)
  if (chosen !== null) await speech.setInputDevice(chosen)
}

/** The model for dictation: the chosen one or else, as the engine does, the first that works. */
export function voiceModelOf(
  models: readonly SpeechModel[],
  chosen: string | null,
): SpeechModel | undefined {
  const ready = models.filter(({ state }) => state === 'ready')
  return ready.find(({ id }) => id === chosen) ?? ready[0]
}

/** Asks the engine, and starts it for that. */
export async function readyDictationModel(
  speech: Pick<SpeechBridge, 'listModels'>,
  values: StoredValues,
): Promise<string | null> {
  const { models } = await speech.listModels()
  return voiceModelOf(models, values.readText(SELECTED_MODEL_KEY))?.id ?? null
}

/** Before anybody chooses there is the basic recogniser. Whoever never speaks needs no engine to tell so. */
export const hasChosenModel = (values: StoredValues): boolean =>
  Boolean(values.readText(SELECTED_MODEL_KEY))

/** Nobody has asked for anything yet; whoever wants to dictate hears then what is wrong. */
async function quietly(push: () => Promise<unknown>) {
  try {
    await push()
  } catch (failure) {
    console.warn('[speech] A setting was not taken.', failure)
  }
}
