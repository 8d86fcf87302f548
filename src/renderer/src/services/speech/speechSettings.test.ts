import { afterEach, expect, it, vi } from 'vitest'
import { localValues } from '@renderer/kit/lib/storedValues'
import { loadDictationEnabled, loadDictationHotkey, pushSpeechSettings } from './speechSettings'
import { speechModel } from './testing/speechModel'

afterEach(() => vi.unstubAllGlobals())

const store = (values: Record<string, string>) =>
  vi.stubGlobal('localStorage', { getItem: (key: string) => values[key] ?? null })

const control = { keys: ['ControlLeft', 'AltLeft'], mode: 'hold', minHoldMs: 150 }
const f9 = { keys: ['F9'], mode: 'toggle', minHoldMs: 0 }

it.each([
  [JSON.stringify(f9), f9],
  [JSON.stringify({ ...f9, mode: 'press' }), control],
  [JSON.stringify({ ...f9, keys: 'F9' }), control],
  ['F9', control],
])('reads the stored keys %s as %j', (stored, hotkey) => {
  store({ 'loomwell.speech.hotkey.v1': stored })
  expect(loadDictationHotkey(localValues)).toEqual(hotkey)
})

it.each([
  ['true', true],
  ['"true"', false],
  ['1', false],
  ['yes', false],
])('reads the stored switch %s as %s', (stored, isOn) => {
  store({ 'loomwell.speech.dictation.enabled.v1': stored })
  expect(loadDictationEnabled(localValues)).toBe(isOn)
})

it('hands on what can be used, whatever else the main process refuses', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const speech = {
    listModels: vi.fn(async () => ({
      models: [speechModel('small', 'ready'), speechModel('large', 'downloading')],
    })),
    setDictationEnabled: vi.fn(() => Promise.reject(new Error('No engine'))),
    setHotkeyConfig: vi.fn(async () => {}),
    setSelectedModel: vi.fn(async () => {}),
    setMeetingModel: vi.fn(async () => {}),
    setInputDevice: vi.fn(async () => {}),
  }
  store({})
  await pushSpeechSettings(speech, localValues)
  expect(speech.listModels, 'nothing is chosen, so no engine has to start').not.toHaveBeenCalled()
  store({
    'loomwell.speech.model.v1': 'small',
    'loomwell.speech.meetingModel.v1': 'large',
    'loomwell.speech.inputDevice.v1': 'desk',
  })
  await pushSpeechSettings(speech, localValues)
  expect(speech.setDictationEnabled).toHaveBeenCalledWith(false, true)
  expect(speech.setHotkeyConfig).toHaveBeenCalledWith(control)
  expect(speech.setSelectedModel).toHaveBeenCalledWith('small')
  expect(speech.setInputDevice).toHaveBeenCalledWith('desk')
  expect(speech.setMeetingModel).not.toHaveBeenCalled()
})
