import type { SpeechModel } from '@shared/bridge'
import { expect, it, vi } from 'vitest'
import { createStoredValues } from '@renderer/kit/lib/storedValues'
import { speechModel } from '@renderer/services/speech/testing/speechModel'
import { createSpeechSettings, recordingModel, voiceModel } from './createSpeechSettings'
import { isPasteKey, isPlainKey, keyLabel } from './hotkeyKeys'

/** An engine with these models, and what the person has chosen before. */
function openSettings(models: SpeechModel[], stored: Record<string, string> = {}) {
  const kept = new Map(Object.entries(stored))
  const values = createStoredValues(() => {
    throw new Error('No storage')
  })
  values.readText = (key) => kept.get(key) ?? null
  values.writeText = (key, value) => void kept.set(key, value)
  values.remove = (key) => void kept.delete(key)
  const speech = {
    listModels: vi.fn(async () => ({ models })),
    listInputDevices: async () => ({ devices: [{ id: 'desk', label: 'Desk', isDefault: false }] }),
    downloadModel: vi.fn(async () => {}),
    deleteModel: async () => {},
    setSelectedModel: vi.fn(async () => {}),
    setMeetingModel: async () => {},
    setInputDevice: vi.fn(async () => {}),
    onEvent: () => () => {},
  }
  const settings = createSpeechSettings(speech, { values, page: new EventTarget() })
  const stateOf = (id: string) =>
    settings.store.getState().models.find((model) => model.id === id)?.state
  return { settings, speech, kept, stateOf }
}

const VOICE = 'loomwell.speech.model.v1'
const MEETINGS = 'loomwell.speech.meetingModel.v1'

it.each<Record<string, string>>([{}, { [VOICE]: 'basic' }])(
  'dictates with the basic model until the first download, chosen before: %j',
  async (stored) => {
    const models = [
      speechModel('small', 'not-downloaded'),
      speechModel('large', 'not-downloaded'),
      { ...speechModel('basic', 'ready'), totalBytes: 0 },
    ]
    const { settings, kept, stateOf } = openSettings(models, stored)
    await settings.loadModels()
    expect(voiceModel(settings.store.getState())?.id).toBe('basic')
    expect(recordingModel(settings.store.getState())?.id).toBe('basic')
    await settings.download('small')
    await settings.download('large')
    expect([stateOf('small'), stateOf('large')]).toEqual(['ready', 'ready'])
    expect(kept.get(VOICE)).toBe('small')
  },
)

it('hears the end of a download that began before the settings were opened', async () => {
  const { settings, speech, stateOf } = openSettings([speechModel('small', 'downloading')])
  speech.downloadModel.mockRejectedValue(new Error('The disk is full.'))
  await settings.loadModels()
  await vi.waitFor(() => expect(stateOf('small')).toBe('not-downloaded'))
  expect(settings.store.getState().notice).toEqual({ kind: 'error', message: 'The disk is full.' })
})

it('keeps a choice that cannot be used now, and forgets that of a deleted model', async () => {
  const small = speechModel('small', 'ready')
  const { settings, speech, kept } = openSettings([small, speechModel('large', 'corrupt')], {
    [VOICE]: 'large',
    [MEETINGS]: 'small',
  })
  await settings.loadModels()
  expect(settings.store.getState().voiceModelId).toBeNull()
  expect(speech.setSelectedModel).not.toHaveBeenCalled()
  expect(recordingModel(settings.store.getState())?.id).toBe('small')
  await settings.remove(small)
  expect(Object.fromEntries(kept)).toEqual({ [VOICE]: 'large' })
})

it('reads the models again after a failure, and then no more', async () => {
  const { settings, speech } = openSettings([speechModel('small', 'ready')])
  speech.listModels.mockRejectedValueOnce(new Error('No engine'))
  await settings.loadModels()
  expect(settings.store.getState()).toMatchObject({ hasFailed: true, isLoading: false })
  await settings.loadModels()
  await settings.loadModels()
  expect(settings.store.getState().hasFailed).toBe(false)
  expect(speech.listModels).toHaveBeenCalledTimes(2)
})

it.each([
  ['ControlRight', '⌃', 'Ctrl'],
  ['MetaLeft', '⌘', 'Win'],
  ['KeyA', 'A', 'A'],
  ['Digit4', '4', '4'],
  ['ArrowLeft', 'ArrowLeft', 'ArrowLeft'],
])('names the key %s %s or %s', (code, mac, other) => {
  expect([keyLabel(code, true), keyLabel(code, false)]).toEqual([mac, other])
})

it.each([
  [['KeyA'], true, false],
  [['ArrowLeft'], true, false],
  [['AltRight'], false, false],
  [['ControlRight'], false, true],
  [['ControlLeft', 'AltLeft'], false, false],
])('judges the keys %j', (keys, isPlain, isPaste) => {
  expect([isPlainKey(keys), isPasteKey(keys, false)]).toEqual([isPlain, isPaste])
})
