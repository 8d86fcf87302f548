import {
  createTestHost,
  type TestHost,
  type TestHostOptions,
  type TestWindow,
} from '@loomwell/desktop-host/testing'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import type { SpeechEvent } from '@shared/speechProtocol'
import { beforeEach, expect, it, vi } from 'vitest'
import { createConversationSpeech, type ConversationSpeech } from '../conversation'
import { createCaptureSlot } from '../engine'
import { createListeners } from '../listeners'
import { createDictation, type Dictation } from './createDictation'
import type { GlobalKeys } from './keys'
import { createPill } from './pill'

let host: TestHost
let clock: TestClock
let dictation: Dictation
let stopDictation: () => void
let conversation: ConversationSpeech
let keys: ReturnType<typeof createTestKeys>
let engine: ReturnType<typeof createTestEngine>

/** A keyboard whose pastes end up in another program. */
function createTestKeys() {
  const pressed = createListeners<Parameters<Parameters<GlobalKeys['onKey']>[0]>>('test')
  const lost = createListeners<[isFinal: boolean]>('test')
  const keyboard = {
    isWatched: false,
    pasted: [] as string[],
    isInTerminal: false,
    pasteFailure: null as Error | null,
    lose: lost.tell,
    down: (...tokens: string[]) => tokens.forEach((token) => pressed.tell('keydown', token)),
    up: (...tokens: string[]) => tokens.forEach((token) => pressed.tell('keyup', token)),
  }
  const global: GlobalKeys = {
    onKey: pressed.add,
    onLost: lost.add,
    start: () => void (keyboard.isWatched = true),
    stop: () => void (keyboard.isWatched = false),
    lentKeys: async () => null,
    async paste(_text, inTerminal) {
      if (keyboard.pasteFailure) throw keyboard.pasteFailure
      keyboard.isInTerminal = inTerminal
      keyboard.pasted.push(host.machine.clipboard)
    },
    insertText: async (text) => void keyboard.pasted.push(text),
    cancelTextInsertion() {},
    dispose() {},
  }
  return Object.assign(keyboard, { global })
}

/** Hears `text` in every capture. */
function createTestEngine() {
  const events = createListeners<[SpeechEvent]>('test')
  const endings = createListeners<[]>('test')
  const engine = {
    text: 'Hello there.',
    requests: [] as string[],
    isMicrophoneOn: false,
    startFailure: null as Error | null,
    stopFailure: null as Error | null,
    tell: events.tell,
    end: endings.tell,
  }
  const link = {
    async sendRequest(type: string, { sessionId }: { sessionId?: string } = {}) {
      engine.requests.push(type)
      if (type === 'start-recording') {
        if (engine.startFailure) throw engine.startFailure
        engine.isMicrophoneOn = true
      }
      if (type === 'cancel' || type === 'stop-recording') {
        engine.isMicrophoneOn = false
        events.tell({ event: 'recording-state', status: 'idle' })
      }
      if (type === 'stop-recording' && engine.stopFailure) throw engine.stopFailure
      const receipt = sessionId ? { sessionId, generation: 1 } : null
      return (type === 'stop-recording' ? { text: engine.text } : receipt) as never
    },
    onSpeechEvent: events.add,
    onEngineEnded: endings.add,
  }
  return Object.assign(engine, { link })
}

async function start(options?: TestHostOptions) {
  host = createTestHost(options)
  clock = createTestClock()
  keys = createTestKeys()
  engine = createTestEngine()
  const slot = createCaptureSlot(engine.link)
  const speechScope = () => 'home::ada'
  conversation = createConversationSpeech({ engine: engine.link, slot, speechScope })
  dictation = createDictation({
    host,
    clock,
    engine: engine.link,
    slot,
    conversation,
    keys: keys.global,
    pill: createPill({ host, clock }),
  })
  stopDictation = dictation.start()
  dictation.setHotkeyConfig({ keys: ['ControlLeft', 'AltLeft'], minHoldMs: 150 })
  dictation.setDictationEnabled(true)
  await clock.advance(0)
}

beforeEach(async () => {
  for (const each of ['info', 'warn', 'error'] as const) vi.spyOn(console, each).mockReturnValue()
  await start()
})

const pill = () => {
  const [overlay] = host.windows.overlays
  if (!overlay) throw new Error('There is no pill.')
  return overlay
}
const pillStates = () =>
  pill()
    .window.sent.filter(([channel]) => channel === 'overlay:state')
    .map(([, state]) => state)
const boxes = () => host.log.of('dialogs.showMessage').map(([dialog]) => dialog)

async function speak(ms = 1000) {
  keys.down('Control', 'Alt')
  await clock.advance(ms)
}
async function letGo() {
  keys.up('Alt', 'Control')
  await clock.advance(200)
}

it('shows the pill from the hold until the text is pasted', async () => {
  await speak()
  expect([engine.isMicrophoneOn, pill().isShown]).toEqual([true, true])
  expect(pill().bounds()).toEqual({ x: 672, y: 24, width: 96, height: 40 })
  await letGo()
  expect(keys.pasted).toEqual(['Hello there. '])
  await clock.advance(1000)
  expect(pillStates()).toEqual(['arming', 'held', 'transcribing', 'done', 'idle'])
  expect([pill().isShown, dictation.isDictationCapturing()]).toEqual([false, false])
})

it('tells the page of the pill again that it listens when the page has loaded late', async () => {
  await speak()
  pill().window.sent.length = 0
  pill().window.note('app:renderer-ready')
  expect(pillStates()).toEqual(['held'])
})

it('shows the pill again after it was lost', async () => {
  pill().crash()
  await speak()
  expect(host.windows.overlays.at(-1)?.isShown).toBe(true)
})

it('takes a short press for a key of another program, and hears the hold right after it', async () => {
  keys.down('Control', 'Alt')
  keys.up('Alt')
  keys.down('Alt')
  await clock.advance(1000)
  expect([engine.isMicrophoneOn, pillStates()]).toEqual([true, ['arming', 'arming', 'held']])
  await letGo()
  expect(keys.pasted).toEqual(['Hello there. '])
})

it('shows the pill for as long as the microphone is on, and keeps nothing of a short press', async () => {
  keys.down('Control', 'Alt')
  await clock.advance(50)
  expect([engine.isMicrophoneOn, pill().isShown]).toEqual([true, true])
  keys.up('Alt')
  await clock.advance(500)
  expect([engine.isMicrophoneOn, pill().isShown, pillStates()]).toEqual([
    false,
    false,
    ['arming', 'idle'],
  ])
  dictation.copyLastDictation()
  expect([keys.pasted, host.machine.clipboard]).toEqual([[], ''])
})

it('listens again to a person who speaks on while the last text arrives', async () => {
  await speak()
  keys.up('Alt')
  keys.down('Alt')
  await clock.advance(2000)
  expect([keys.pasted.length, engine.isMicrophoneOn]).toEqual([1, true])
})

it.each([
  ['a a a a a a b', 'a b'],
  ['a a a a a b', 'a a a a a b'],
  ['I I\tI I I I', 'I'],
  ['the the the the the the', 'the the the the the the'],
  ['ja ja ja ja ja ja! x_a a a a a a', 'ja! x_a a a a a a'],
])('pastes "%s" as "%s" and keeps what was heard', async (heard, pasted) => {
  engine.text = heard
  await speak()
  await letGo()
  expect(keys.pasted).toEqual([`${pasted} `])
  dictation.copyLastDictation()
  expect(host.machine.clipboard).toBe(heard)
})

it.each([
  ['xfce4-terminal', true],
  ['konsole', true],
  ['firefox-esr', false],
  ['', false],
])('pastes into "%s" with Shift: %s', async (program, withShift) => {
  host.machine.programWithKeyboard = program
  await speak()
  await letGo()
  expect(keys.pasted).toHaveLength(1)
  expect(keys.isInTerminal).toBe(withShift)
})

it('types into a window of its own that has the focus', async () => {
  const window = host.windows.create({ width: 800, height: 600 })
  window.receiveFocus()
  await speak()
  await letGo()
  expect(host.log.of('window.insertText')).toEqual([[window.id, 'Hello there. ']])
  expect(keys.pasted).toEqual([])
})

it.each([
  ['window', () => {}],
  [
    'page that listens',
    (window: TestWindow) =>
      conversation.registerConversationSpeech({ window, isTopFrame: true }, 'calendar'),
  ],
])(
  'types into another program that has the keyboard, whatever its own %s believes',
  async (_, prepare) => {
    const window = host.windows.create({ width: 800, height: 600 })
    window.receiveFocus()
    prepare(window)
    host.machine.isElsewhere = true
    await speak()
    await letGo()
    expect(host.log.of('window.insertText')).toEqual([])
    expect(keys.pasted).toEqual(['Hello there. '])
  },
)

it('gives the words to a page that listens for them, which shows so itself', async () => {
  const window = host.windows.create({ width: 800, height: 600 })
  window.receiveFocus()
  conversation.registerConversationSpeech({ window, isTopFrame: true }, 'calendar')
  await speak()
  await letGo()
  const news = window.sent.map(([, event]) => event)
  expect(news).toMatchObject([
    { type: 'recording' },
    { type: 'transcribing' },
    { type: 'final', text: 'Hello there.' },
  ])
  expect([pillStates(), keys.pasted]).toEqual([[], []])

  await speak()
  window.loseFocus()
  await clock.advance(0)
  expect([engine.isMicrophoneOn, dictation.isDictationCapturing()]).toEqual([false, false])
})

it('offers the text when it could not be pasted', async () => {
  keys.pasteFailure = new Error('Release the modifier keys before inserting text.')
  engine.text = 'a a a a a a'
  host.answers.push(0)
  await speak()
  await letGo()
  expect(boxes()).toMatchObject([{ title: 'Dictation needs manual insertion' }])
  expect([host.machine.clipboard, pillStates().at(-1)]).toEqual(['a a a a a a', 'idle'])
})

it('says so when nothing could be understood', async () => {
  engine.stopFailure = new Error('The model is broken.')
  await speak()
  await letGo()
  expect(boxes()).toMatchObject([{ title: 'Dictation failed', message: 'The model is broken.' }])
  expect(pillStates().at(-1)).toBe('idle')
})

it.each<[string, () => void]>([
  ['dictation is switched off', () => dictation.setDictationEnabled(false)],
  ['the program ends', () => stopDictation()],
  ['nobody watches the keys any more', () => keys.lose(false)],
  ['the hotkey is taken away', () => dictation.setHotkeyConfig({ keys: [] })],
  [
    'the hotkey changes and the old one is released',
    () => {
      dictation.setHotkeyConfig({ keys: ['F9'] })
      keys.up('Alt')
    },
  ],
])('switches the microphone off when %s', async (_, happen) => {
  await speak()
  happen()
  await clock.advance(2000)
  expect([engine.isMicrophoneOn, pill().isShown]).toEqual([false, false])
})

it('says with a notification that it listens where no pill can be shown', async () => {
  await start({ platform: 'darwin' })
  vi.spyOn(pill(), 'isSupported').mockResolvedValue(false)
  const signs = () => host.shownNotifications.map(({ title, isWithdrawn }) => [title, isWithdrawn])
  await speak()
  expect(signs()).toEqual([['Dictation is listening', false]])
  await letGo()
  await clock.advance(1000)
  expect([signs(), keys.pasted]).toEqual([[['Dictation is listening', true]], ['Hello there. ']])
})

it('says why it cannot listen, and leaves no pill behind', async () => {
  engine.startFailure = new Error('The microphone is already in use.')
  await speak(100)
  await letGo()
  expect(host.shownNotifications).toEqual([])
  await speak()
  expect([pill().isShown, dictation.isDictationCapturing()]).toEqual([false, false])
  expect(host.shownNotifications).toMatchObject([
    { title: 'Dictation could not start', body: 'The microphone is already in use.' },
  ])
  await letGo()
  engine.startFailure = null
  await speak()
  engine.end()
  await clock.advance(500)
  expect([pill().isShown, boxes().length]).toEqual([false, 1])
})

it('is found switched on again after a quit, and off when the keyboard cannot be watched', async () => {
  const told: boolean[] = []
  dictation.onDictationEnabledChanged((isOn) => told.push(isOn))
  stopDictation()
  expect(told).toEqual([])
  await start()
  dictation.onDictationEnabledChanged((isOn) => told.push(isOn))
  keys.lose(true)
  expect([told, dictation.isDictationEnabled()]).toEqual([[false], false])
})
