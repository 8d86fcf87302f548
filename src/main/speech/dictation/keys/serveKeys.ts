import { sleep, type Clock } from '@shared/time/clock'
import type { NativeTextRequest } from '../macText'
import { keyTokens } from './keyTokens'
import type { KeyCommand, KeyDirection, KeyNews } from './messages'

const LONGEST_MODIFIER_WAIT_MS = 1000
const MODIFIER_POLL_MS = 20

export interface KeyEvent {
  keycode: number
  // Modifiers that are down after this event
  altKey: boolean
  ctrlKey: boolean
  metaKey: boolean
  shiftKey: boolean
}

/** Sees keys whichever program has the focus. */
interface KeyboardHook {
  on(kind: KeyDirection, listener: (event: KeyEvent) => void): unknown
  start(): void
  stop(): void
}

export interface KeyServiceDeps {
  hook: KeyboardHook
  keys: Readonly<Record<string, number>>
  /** Command on macOS, else Control. */
  commandKey: number
  /** Letters stand elsewhere on other layouts, and a key is pressed by its place. Null: where `keys` says. */
  placeOfLetter(letter: string): number | null
  tapKey(key: number, modifiers: number[]): void
  clock: Clock
  insertText(request: NativeTextRequest): Promise<void>
  tell(news: KeyNews): void
  close(): void
}

/** The half of the global keys that runs in a thread of its own, where a hook that hangs harms nobody. */
export function serveKeys(deps: KeyServiceDeps): (command: KeyCommand) => Promise<void> {
  const { hook, keys, clock, tell } = deps
  const tokens = keyTokens(keys)
  let isStarted = false
  let isInserting = false
  let isDisposing = false
  let isModifierDown = false

  const follow = (kind: KeyDirection) =>
    hook.on(kind, ({ keycode, altKey, ctrlKey, metaKey, shiftKey }) => {
      isModifierDown = altKey || ctrlKey || metaKey || shiftKey
      tell({ type: 'key', kind, token: tokens.get(keycode) ?? null })
    })
  follow('keydown')
  follow('keyup')

  function start() {
    if (!isStarted) hook.start()
    isStarted = true
    tell({ type: 'started' })
  }

  function stop() {
    if (isStarted) hook.stop()
    isStarted = false
    isModifierDown = false
    tell({ type: 'stopped' })
  }

  /** A modifier that is still held would turn the key into another command. */
  async function tapKey(name: string, withShift: boolean, deadline: number) {
    const releasedBy = Math.min(deadline, clock.now() + LONGEST_MODIFIER_WAIT_MS)
    while (isModifierDown && clock.now() < releasedBy) await sleep(clock, MODIFIER_POLL_MS)
    if (clock.now() >= deadline) {
      throw new Error('Key tap request expired before native submission.')
    }
    if (isModifierDown) throw new Error('Release the modifier keys before inserting text.')
    const key = keys[name]
    if (key === undefined) throw new Error(`Unknown key "${name}".`)
    const { Shift = 0 } = keys
    deps.tapKey(deps.placeOfLetter(name) ?? key, [deps.commandKey, ...(withShift ? [Shift] : [])])
  }

  async function insertText(request: NativeTextRequest) {
    if (isInserting || isDisposing) throw new Error('Text insertion is busy or stopping.')
    isInserting = true
    try {
      await deps.insertText(request)
    } finally {
      isInserting = false
    }
  }

  function endWhenIdle() {
    if (!isDisposing || isInserting) return
    try {
      stop()
    } finally {
      deps.close()
    }
  }

  async function obey(command: KeyCommand) {
    if (command.type === 'start') start()
    else if (command.type === 'stop') stop()
    else if (command.type === 'dispose') isDisposing = true
    else if (command.type === 'keyTap') {
      await tapKey(command.key, command.withShift, command.deadline)
      tell({ type: 'keyTapAck', requestId: command.requestId })
    } else {
      await insertText(command)
      tell({ type: 'insertTextAck', requestId: command.requestId })
    }
  }

  return async (command) => {
    try {
      await obey(command)
    } catch (error) {
      const message = error instanceof Error ? error.message : 'Native text insertion failed.'
      const request = 'requestId' in command ? { requestId: command.requestId } : {}
      tell({ type: 'error', op: command.type, message, ...request })
    }
    endWhenIdle()
  }
}
