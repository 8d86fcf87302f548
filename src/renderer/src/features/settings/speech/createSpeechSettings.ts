import type { LoomwellBridge, SpeechInputDevice, SpeechModel } from '@shared/bridge'
import { recordOf } from '@shared/json/records'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { localValues, type StoredValues } from '@renderer/kit/lib/storedValues'
import { failureMessage } from '@renderer/services/loomwell/transport'
import {
  INPUT_DEVICE_KEY,
  MEETING_MODEL_KEY,
  SELECTED_MODEL_KEY,
  SPEECH_MODEL_CHANGED,
  voiceModelOf,
} from '@renderer/services/speech/speechSettings'
import type { Notice } from '@renderer/kit/settings/SettingsNotice'

export interface SpeechSettingsState {
  readonly models: readonly SpeechModel[]
  readonly devices: readonly SpeechInputDevice[]
  readonly isLoading: boolean
  readonly hasFailed: boolean
  /** Chosen for the dictation keys and the microphone of the chats, and ready. */
  readonly voiceModelId: string | null
  /** Chosen for meetings; without it they take the one above. */
  readonly meetingModelId: string | null
  /** Null: whatever the system uses. */
  readonly deviceId: string | null
  readonly notice: Notice | null
}

/** The speech models and microphones of this machine, as long as the settings are open. */
export interface SpeechSettings {
  readonly store: ReadableStore<SpeechSettingsState>
  /** Reads the models, unless they are known. */
  loadModels(): Promise<void>
  loadDevices(): Promise<void>
  download(modelId: string): Promise<void>
  remove(model: SpeechModel): Promise<void>
  chooseVoiceModel(modelId: string): Promise<void>
  /** Fails where the engine refuses the model. */
  chooseMeetingModel(modelId: string): Promise<void>
  chooseDevice(deviceId: string | null): Promise<void>
  /** Follows downloads. Returns a function that ends this. */
  start(): () => void
}

export const readyModels = ({ models }: SpeechSettingsState) =>
  models.filter(({ state }) => state === 'ready')

/** The model that people dictate with. */
export const voiceModel = ({ models, voiceModelId }: SpeechSettingsState) =>
  voiceModelOf(models, voiceModelId)

/** The model that a meeting is transcribed with. */
export const recordingModel = (state: SpeechSettingsState): SpeechModel | undefined =>
  readyModels(state).find(({ id }) => id === state.meetingModelId) ?? voiceModel(state)

/** What the system brought along was never downloaded, and cannot be deleted here. */
export const isDownload = ({ totalBytes }: SpeechModel) => totalBytes > 0

export type SpeechSettingsBridge = Pick<
  LoomwellBridge['speech'],
  | 'listModels'
  | 'listInputDevices'
  | 'downloadModel'
  | 'deleteModel'
  | 'setSelectedModel'
  | 'setMeetingModel'
  | 'setInputDevice'
  | 'onEvent'
>

export function createSpeechSettings(
  speech: SpeechSettingsBridge,
  { values = localValues, page = window }: { values?: StoredValues; page?: EventTarget } = {},
): SpeechSettings {
  const store = createStore<SpeechSettingsState>()(() => ({
    models: [],
    devices: [],
    // Every page that shows the models loads them.
    isLoading: true,
    hasFailed: false,
    voiceModelId: null,
    meetingModelId: values.readText(MEETING_MODEL_KEY),
    deviceId: null,
    notice: null,
  }))
  const { getState, setState } = store
  const hasLoaded = { models: false, devices: false }
  let isAsking = false

  const tellOthers = () => void page.dispatchEvent(new Event(SPEECH_MODEL_CHANGED))

  const change = (modelId: string, changes: Partial<SpeechModel>) =>
    setState(({ models }) => ({
      models: models.map((model) => (model.id === modelId ? { ...model, ...changes } : model)),
    }))

  /** Each action clears the notice of the one before. */
  async function act(run: () => Promise<void>, failed: string) {
    setState({ notice: null })
    try {
      await run()
    } catch (failure) {
      setState({ notice: { kind: 'error', message: failureMessage(failure, failed) } })
    }
  }

  function useForVoice(modelId: string) {
    values.writeText(SELECTED_MODEL_KEY, modelId)
    setState({ voiceModelId: modelId })
  }

  const download = (modelId: string) =>
    act(async () => {
      // Nobody downloads a better model to go on with the basic one.
      const { models, voiceModelId } = getState()
      const isFirst = !models.some((model) => model.id === voiceModelId && isDownload(model))
      try {
        await speech.downloadModel(modelId)
      } catch (failure) {
        change(modelId, { state: 'not-downloaded', progress: 0 })
        throw failure
      }
      change(modelId, { state: 'ready', progress: 1 })
      if (isFirst) {
        await speech.setSelectedModel(modelId).catch(() => undefined)
        useForVoice(modelId)
      }
      tellOthers()
    }, 'Download failed.')

  return {
    store,

    async loadModels() {
      if (hasLoaded.models || isAsking) return
      isAsking = true
      setState({ isLoading: true, hasFailed: false })
      const chosen = values.readText(SELECTED_MODEL_KEY)
      try {
        const { models } = await speech.listModels()
        hasLoaded.models = true
        const isReady = models.some(({ id, state }) => id === chosen && state === 'ready')
        setState({ models, isLoading: false, ...(isReady && { voiceModelId: chosen }) })
        if (isReady && chosen) void speech.setSelectedModel(chosen).catch(() => undefined)
        // Asking again for a running download tells when it ends.
        for (const { id, state } of models) if (state === 'downloading') void download(id)
      } catch {
        setState({ isLoading: false, hasFailed: true })
      } finally {
        isAsking = false
      }
    },

    async loadDevices() {
      if (hasLoaded.devices) return
      const chosen = values.readText(INPUT_DEVICE_KEY)
      // Without an answer only the system's microphone is offered, and the next visit asks again.
      const devices = await speech.listInputDevices().then(
        (answer) => answer.devices,
        () => null,
      )
      if (!devices) return
      hasLoaded.devices = true
      const isThere = devices.some(({ id }) => id === chosen)
      setState({ devices, ...(isThere && { deviceId: chosen }) })
      if (isThere) void speech.setInputDevice(chosen).catch(() => undefined)
    },

    download(modelId) {
      change(modelId, { state: 'downloading', progress: 0 })
      return download(modelId)
    },

    remove: ({ id, label }) =>
      act(async () => {
        await speech.deleteModel(id)
        change(id, { state: 'not-downloaded', progress: 0 })
        if (getState().voiceModelId === id) {
          values.remove(SELECTED_MODEL_KEY)
          setState({ voiceModelId: null })
        }
        if (getState().meetingModelId === id) {
          values.remove(MEETING_MODEL_KEY)
          setState({ meetingModelId: null })
        }
        tellOthers()
        setState({ notice: { kind: 'success', message: `${label} deleted.` } })
      }, 'Delete failed.'),

    chooseVoiceModel: (modelId) =>
      act(async () => {
        await speech.setSelectedModel(modelId)
        useForVoice(modelId)
        tellOthers()
      }, 'Failed to select model.'),

    async chooseMeetingModel(modelId) {
      await speech.setMeetingModel(modelId)
      values.writeText(MEETING_MODEL_KEY, modelId)
      setState({ meetingModelId: modelId })
      tellOthers()
    },

    chooseDevice: (deviceId) =>
      act(async () => {
        await speech.setInputDevice(deviceId)
        if (deviceId === null) values.remove(INPUT_DEVICE_KEY)
        else values.writeText(INPUT_DEVICE_KEY, deviceId)
        setState({ deviceId })
      }, 'Failed to set input device.'),

    start: () =>
      speech.onEvent('download-progress', (payload) => {
        const { modelId, overallProgress: progress } = recordOf(payload)
        if (typeof modelId !== 'string' || typeof progress !== 'number') return
        change(modelId, { state: progress >= 1 ? 'ready' : 'downloading', progress })
      }),
  }
}
