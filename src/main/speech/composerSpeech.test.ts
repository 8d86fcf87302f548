import { createTestHost, type TestWindow } from '@loomwell/desktop-host/testing'
import type { SpeechEvent } from '@shared/speechProtocol'
import { beforeEach, expect, it } from 'vitest'
import { createComposerSpeech, type ComposerSpeech } from './composerSpeech'
import { createCaptureSlot } from './engine'

let chat: TestWindow
let other: TestWindow
let composer: ComposerSpeech
let requests: string[]
let tell: (event: SpeechEvent) => void
let endEngine: () => void

beforeEach(() => {
  const { windows } = createTestHost()
  const open = () => windows.create({ width: 800, height: 600 }) as TestWindow
  chat = open()
  other = open()
  requests = []
  const endings: (() => void)[] = []
  endEngine = () => endings.forEach((hear) => hear())
  const engine = {
    async sendRequest(type: string, _fields?: object) {
      requests.push(type)
      return { text: 'hello' } as never
    },
    onEngineEnded(listener: () => void) {
      endings.push(listener)
      return () => {}
    },
    onSpeechEvent(listener: typeof tell) {
      tell = listener
      return () => {}
    },
  }
  composer = createComposerSpeech(engine, createCaptureSlot(engine))
})

it('tells the window that records, and no other', async () => {
  await composer.startRecording(chat)
  await expect(composer.startRecording(other)).rejects.toThrow('The microphone is already in use.')
  await expect(composer.stopRecording(other)).rejects.toThrow('This recording is no longer active.')
  tell({ event: 'text', text: 'hello' })
  expect(await composer.stopRecording(chat)).toEqual({ text: 'hello' })
  tell({ event: 'text', text: 'from somebody else' })
  expect(chat.sent).toEqual([['speech:text', { event: 'text', text: 'hello' }]])
  expect(other.sent).toEqual([])
})

it.each([
  ['closes', () => chat.close()],
  ['loads its page again', () => chat.reload()],
])('switches the microphone off when its window %s', async (_, happen) => {
  await composer.startRecording(chat)
  happen()
  await new Promise(setImmediate)
  expect(requests.at(-1)).toBe('cancel')
  await composer.startRecording(other)
})

it('says that nothing records any more when the engine has died', async () => {
  await composer.startRecording(chat)
  endEngine()
  expect(chat.sent.at(-1)).toEqual(['speech:recording-state', { status: 'idle' }])
  await composer.startRecording(other)
})
