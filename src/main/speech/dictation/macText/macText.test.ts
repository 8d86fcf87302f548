import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { beforeEach, expect, it } from 'vitest'
import { insertNativeText } from './insertNativeText'
import { createMacTextBackend, type MacFunctions, type MacHandle } from './macTextBackend'
import { nativeTextChunks } from './textChunks'

/** Plays macOS: what every program was typed, and what is still to be released. */
function createMac() {
  const mac = {
    front: 7,
    serial: 70,
    flags: 0x100,
    mayPost: true,
    typed: '',
    keysDown: 0,
    steps: 0,
  }
  const objects = new Map<MacHandle, { isDown?: boolean; text?: string }>()
  let lastHandle = 0n
  const make = (isDown?: boolean) => {
    lastHandle += 1n
    objects.set(lastHandle, { isDown })
    return lastHandle
  }
  const ffi: MacFunctions = {
    GetFrontProcess(psn) {
      psn.set([0, mac.serial])
      return mac.front > 0 ? 0 : -600
    },
    GetProcessPID(_, pid) {
      pid[0] = mac.front
      return 0
    },
    AXIsProcessTrusted: () => true,
    CGPreflightPostEventAccess: () => mac.mayPost,
    CGEventSourceFlagsState: () => BigInt(mac.flags),
    CGEventSourceCreate: () => make(),
    CGEventCreateKeyboardEvent: (_source, _key, isDown) => make(isDown),
    CGEventSetFlags() {},
    CGEventKeyboardSetUnicodeString(event, length, utf16) {
      const text = Buffer.from(utf16).toString('utf16le')
      expect(text).toHaveLength(length)
      Object.assign(objects.get(event) ?? {}, { text })
    },
    CGEventPostToPid(pid, event) {
      expect(pid).toBe(7)
      const { isDown, text } = objects.get(event) ?? {}
      mac.keysDown += isDown ? 1 : -1
      if (isDown) mac.typed += `${text}|`
    },
    CFRelease: (object) => void objects.delete(object),
  }
  return { mac, objects, backend: createMacTextBackend(ffi) }
}

let clock: TestClock
let machine: ReturnType<typeof createMac>
const cancellation = new Int32Array(new SharedArrayBuffer(4))
const LONG = 'Twenty units a piece, then the rest.'

beforeEach(() => {
  clock = createTestClock()
  machine = createMac()
  cancellation[0] = 0
})

async function insert(text = LONG, events: Record<number, () => void> = {}) {
  for (const [ms, happen] of Object.entries(events)) clock.after(Number(ms), happen)
  const target = { psn: [0, 70] as const, pid: 7 }
  const times = { startBy: clock.now() + 2000, deadline: clock.now() + 60_000 }
  const inserted = insertNativeText(
    { text, target, cancellation, ...times },
    machine.backend,
    clock,
  )
  const outcome = inserted.then(
    () => 'typed',
    ({ message }: Error) => message,
  )
  await clock.advance(3000)
  expect([machine.mac.keysDown, machine.objects.size]).toEqual([0, 0])
  return outcome
}

it.each([
  ['', []],
  ['x'.repeat(21), ['x'.repeat(20), 'x']],
  [`${'x'.repeat(19)}😀`, ['x'.repeat(19), '😀']],
])('never cuts through a character of "%s"', (text, chunks) => {
  expect(nativeTextChunks(text)).toEqual(chunks)
})

it.each(['a\tb', 'a\nb', 'a\u2028b', 'a\ud800b', 'x'.repeat(100_001)])(
  'leaves a text to the person that programs could take for commands',
  async (text) => {
    expect(await insert(text)).toMatch(/requires manual insertion/)
    expect(machine.mac.typed).toBe('')
  },
)

it('types once the keys of the hotkey are released', async () => {
  machine.mac.flags = 0x40000
  expect(await insert(LONG, { 900: () => (machine.mac.flags = 0) })).toBe('typed')
  expect(machine.mac.typed).toBe('Twenty units a piece|, then the rest.|')
})

it.each<[string, () => void, string]>([
  [
    'another program comes to the front',
    () => (machine.mac.front = 8),
    'The focused application changed during text insertion.',
  ],
  [
    'a new process has the same id',
    () => (machine.mac.serial = 71),
    'The focused application changed during text insertion.',
  ],
  ['dictation is cancelled', () => (cancellation[0] = 1), 'Text insertion cancelled.'],
  [
    'a modifier goes down',
    () => (machine.mac.flags = 0x20000),
    'A modifier key was pressed during text insertion.',
  ],
])('stops in the middle of a text when %s', async (_, happen, message) => {
  expect(await insert(LONG, { 2: happen })).toBe(message)
  expect(machine.mac.typed).toBe('Twenty units a piece|')
})

it('types nothing while a modifier stays down or the person has not allowed it', async () => {
  machine.mac.flags = 0x40000
  expect(await insert()).toBe('Release the modifier keys before inserting text.')
  machine.mac.flags = 0
  machine.mac.mayPost = false
  expect(await insert()).toBe('Text insertion requires Accessibility permission.')
  expect(machine.mac.typed).toBe('')
})
