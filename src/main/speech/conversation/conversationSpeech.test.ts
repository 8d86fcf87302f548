import { createTestHost, type TestWindow } from '@loomwell/desktop-host/testing'
import type { SpeechEvent } from '@shared/speechProtocol'
import { beforeEach, expect, it } from 'vitest'
import { createCaptureSlot } from '../engine'
import { createConversationSpeech, type ConversationSpeech } from './conversationSpeech'

let window: TestWindow
let other: TestWindow
let scope: string | null
let speech: ConversationSpeech
let requests: string[]
let tell: (event: SpeechEvent) => void

beforeEach(() => {
  const { windows } = createTestHost()
  const open = () => windows.create({ width: 800, height: 600 }) as TestWindow
  window = open()
  other = open()
  window.receiveFocus()
  scope = 'home::ada'
  requests = []
  const engine = {
    async sendRequest(type: string, { sessionId }: { sessionId?: string } = {}) {
      requests.push(type)
      if (type === 'stop-recording') return { text: 'all of it' } as never
      return { sessionId, generation: 4 } as never
    },
    onEngineEnded: () => () => {},
    onSpeechEvent(listener: typeof tell) {
      tell = listener
      return () => {}
    },
  }
  const slot = createCaptureSlot(engine)
  speech = createConversationSpeech({ engine, slot, speechScope: () => scope })
})

const register = (page = window, generation: unknown = 'page', isTopFrame = true) =>
  speech.registerConversationSpeech({ window: page, isTopFrame }, generation)
const news = (page = window) => page.sent.map(([, event]) => event)
const target = () => {
  const found = speech.focusedConversationTarget()
  if (!found) throw new Error('No page is registered.')
  return found
}
const partial = (revision: number, generation = 4) =>
  tell({ event: 'partial', sessionId: 's', generation, revision, text: `words ${revision}` })

it('serves only the page in front, of someone who is signed in', () => {
  const refusal = 'Calendar microphone is unavailable in this window.'
  expect(() => register(other)).toThrow(refusal)
  expect(() => register(window, 'page', false)).toThrow(refusal)
  expect(() => register(window, 'x'.repeat(129))).toThrow(refusal)
  scope = null
  expect(() => register()).toThrow(refusal)
})

it('shows newer words of the running capture, then the whole text', async () => {
  register()
  await speech.startConversationSpeech(target(), 's')
  partial(2)
  partial(2)
  partial(1)
  partial(3, 3)
  tell({ event: 'partial-error', sessionId: 's', generation: 4, message: 'Too slow' })
  await new Promise(setImmediate)
  expect(await speech.stopConversationSpeech(target(), true)).toEqual({ text: 'all of it' })
  const from = { generation: 'page', sessionId: 's' }
  expect(news()).toEqual([
    { ...from, type: 'recording' },
    { ...from, type: 'partial', revision: 2, text: 'words 2' },
    { ...from, type: 'preview-error', message: 'Too slow' },
    { ...from, type: 'transcribing' },
    { ...from, type: 'final', text: 'all of it' },
  ])
  expect(target().sessionId).toBeNull()
})

it.each([
  ['the window loses the focus', () => window.loseFocus()],
  ['the page is loaded again', () => window.reload()],
  ['somebody else signs in', () => void ((scope = 'home::bob'), partial(1))],
  [
    'another page registers',
    () => {
      other.receiveFocus()
      register(other)
    },
  ],
])('switches the microphone off when %s', async (_, happen) => {
  register()
  await speech.startConversationSpeech(target(), 's')
  happen()
  await new Promise(setImmediate)
  expect(requests.at(-1)).toBe('cancel')
  expect(news().at(-1)).toEqual({ generation: 'page', type: 'cancelled' })
})
