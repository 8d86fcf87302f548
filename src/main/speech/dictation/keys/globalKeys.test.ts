import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { beforeEach, expect, it, vi } from 'vitest'
import { createGlobalKeys, type GlobalKeys } from './globalKeys'
import { keyTokens } from './keyTokens'
import type { KeyCommand } from './messages'
import type { KeyWorkerListener } from './openKeyWorker'
import { serveKeys, type KeyEvent } from './serveKeys'

const KEYS = { V: 47, 1: 2, Ctrl: 29, CtrlRight: 3613, Space: 57, NumpadEnd: 3663, End: 3663 }

let clock: TestClock
let keys: GlobalKeys
/** The threads so far, each with a keyboard hook of its own. */
let threads: TestThread[]

type TestThread = ReturnType<typeof createThread>

function createThread(listener: KeyWorkerListener) {
  const hookListeners = new Map<string, (event: KeyEvent) => void>()
  const thread = {
    commands: [] as KeyCommand['type'][],
    taps: [] as unknown[],
    hangs: false,
    isOver: false,
    finishInsertion() {},
    crash: (error: Error) => listener.ended(error),
    ready: () => listener.hear({ type: 'ready' }),
    press: (kind: 'keydown' | 'keyup', keycode: number, ctrlKey = false) =>
      hookListeners.get(kind)?.({
        keycode,
        ctrlKey,
        altKey: false,
        metaKey: false,
        shiftKey: false,
      }),
  }
  const serve = serveKeys({
    hook: {
      on: (kind, hear) => hookListeners.set(kind, hear),
      start() {},
      stop() {},
    },
    keys: KEYS,
    commandKey: KEYS.Ctrl,
    placeOfLetter: () => null,
    tapKey: (...tap) => void thread.taps.push(tap),
    clock,
    insertText: () => new Promise<void>((resolve) => (thread.finishInsertion = resolve)),
    tell: listener.hear,
    close: () => void (thread.isOver = true),
  })
  const post = (command: KeyCommand) => {
    thread.commands.push(command.type)
    if (!thread.hangs) void serve(command)
  }
  return Object.assign(thread, { post, terminate: () => void (thread.isOver = true) })
}

const thread = () => {
  const newest = threads.at(-1)
  if (!newest) throw new Error('No thread was started.')
  return newest
}
const failureOf = (promise: Promise<void>) =>
  promise.then(
    () => null,
    ({ message }: Error) => message,
  )

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue()
  clock = createTestClock()
  threads = []
  keys = createGlobalKeys({
    clock,
    openWorker(listener) {
      const opened = createThread(listener)
      threads.push(opened)
      return opened
    },
    captureTarget: () => ({ psn: [0, 1], pid: 1 }),
  })
})

it('names keys as pages do, and modifiers without their side', () => {
  expect([...keyTokens(KEYS).values()]).toEqual([
    'Digit1',
    'KeyV',
    'Control',
    'Control',
    'Space',
    'NumpadEnd',
  ])
})

it('waits for a slow thread, watches once, and tells every listener', async () => {
  const heard: unknown[] = []
  keys.onKey(() => {
    throw new Error('A listener that fails')
  })
  keys.onKey((...key) => heard.push(key))
  keys.start([])
  keys.start([])
  await clock.advance(5000)
  thread().ready()
  keys.start([])
  await clock.advance(5000)
  thread().press('keydown', 3613)
  thread().press('keyup', 99)
  expect([threads.length, thread().commands]).toEqual([1, ['start']])
  expect(heard).toEqual([
    ['keydown', 'Control'],
    ['keyup', null],
  ])
})

it('replaces a thread that hangs or dies, and gives up in the end', async () => {
  const losses: boolean[] = []
  keys.onLost((isFinal) => losses.push(isFinal))
  keys.start([])
  thread().ready()
  thread().crash(new Error('The hook is gone'))
  await clock.advance(0)
  for (const wait of [1000, 10_000, 60_000]) {
    thread().hangs = true
    thread().ready()
    await clock.advance(10_000 + wait)
  }
  expect([threads.length, losses]).toEqual([4, [false, false, false, true]])
  keys.start([])
  expect(threads).toHaveLength(5)
})

it('presses a key once the person has let go of theirs', async () => {
  keys.start([])
  thread().ready()
  thread().press('keydown', KEYS.Ctrl, true)
  const tap = failureOf(keys.paste('', false))
  await clock.advance(500)
  expect(thread().taps).toEqual([])
  thread().press('keyup', KEYS.Ctrl)
  await clock.advance(20)
  expect([await tap, thread().taps]).toEqual([null, [[KEYS.V, [KEYS.Ctrl]]]])

  thread().press('keydown', KEYS.Ctrl, true)
  const late = failureOf(keys.paste('', false))
  await clock.advance(1100)
  expect(await late).toBe('Release the modifier keys before inserting text.')
  expect(thread().taps).toHaveLength(1)
})

it('never presses a key that nobody waits for any more', async () => {
  expect(await failureOf(keys.paste('', false))).toBe('Input hook worker unavailable.')
  keys.start([])
  const tap = failureOf(keys.paste('', false))
  await clock.advance(2000)
  thread().ready()
  expect(await tap).toBe('Input hook key tap timed out after 2000ms.')
  expect(thread().commands).toEqual(['start'])
  thread().hangs = true
  const lost = failureOf(keys.paste('', false))
  keys.dispose()
  expect(await lost).toBe('Input hook worker stopped before key tap completed.')
})

it('lets a cancelled insertion come to its end before the next one and before the thread ends', async () => {
  keys.start([])
  thread().ready()
  const insertion = failureOf(keys.insertText('one'))
  keys.cancelTextInsertion()
  expect(await insertion).toBe('Text insertion cancelled.')
  const refusal = 'Previous text insertion is still stopping.'
  expect(await failureOf(keys.insertText('two'))).toBe(refusal)
  keys.dispose()
  expect(thread().isOver).toBe(false)
  thread().finishInsertion()
  await clock.advance(0)
  expect(thread().isOver).toBe(true)
})
