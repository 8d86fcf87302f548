import type { DesktopHost, HostLentKeys } from '@loomwell/desktop-host'
import { latest } from '@shared/async/latest'
import { sleep, type Clock } from '@shared/time/clock'
import { createListeners } from '../../listeners'
import { explain } from '../dialogs'
import type { GlobalKeys } from './globalKeys'
import type { KeyDirection } from './messages'
import { triggerOf } from './trigger'

/** Nobody sees whether the person still holds Control or Alt, which would turn the paste into another command. */
const LETTING_GO_MS = 300

interface BorrowedKeysDeps {
  lent: HostLentKeys
  host: Pick<DesktopHost, 'notifications' | 'dialogs'>
  clock: Clock
  /** For desktops that lend nothing. */
  own: GlobalKeys
}

/** The keys of a desktop that keeps the keyboard to itself. To dictation the chosen ones seem to be held. */
export function createBorrowedKeys({ lent, host, clock, own }: BorrowedKeysDeps): GlobalKeys {
  const keys = createListeners<[kind: KeyDirection, token: string | null]>('lentKeys')
  const losses = createListeners<[isFinal: boolean, reason?: string]>('lentKeys')
  const attempts = latest()
  let isLending: Promise<boolean> | null = null
  let trigger: string | null = null
  /** Settles when the person has answered. */
  let answered: Promise<unknown> = Promise.resolve()
  let isFirst = true
  let releasedAt = 0
  own.onKey(keys.tell)
  own.onLost(losses.tell)

  async function borrow(chord: readonly string[], wanted: string, signal: AbortSignal) {
    isLending ??= lent.isSupported()
    if (!(await isLending)) {
      if (!signal.aborted) own.start(chord)
      return
    }
    if (signal.aborted) return
    const shortcut = { description: 'Hold to dictate', trigger: wanted }
    const isGranted = await lent.borrow(shortcut, (isHeld) => {
      if (!isHeld) releasedAt = clock.monotonic()
      for (const token of chord) keys.tell(isHeld ? 'keydown' : 'keyup', token)
    })
    if (signal.aborted) return
    if (isGranted) void askToPaste().catch(warn)
    else refuse('Your desktop gave it no shortcut. Switch it on to be asked again.')
  }

  function refuse(reason: string) {
    trigger = null
    losses.tell(true, reason)
  }

  /** The desktop's own question speaks of remote control and names nobody. */
  async function askToPaste() {
    const mayPaste = await lent.mayPaste()
    const isStart = isFirst
    isFirst = false
    // Whoever has refused is asked again when they switch dictation on, but not with every start of the program.
    if (mayPaste || (mayPaste === false && isStart)) return
    await host.dialogs.showMessage({
      kind: 'info',
      title: 'One more question',
      message: 'Your desktop asks next whether Loomwell may write for you.',
      detail:
        'To put what you say into other programs, it presses the keys for pasting. Your desktop calls this “remote interaction” or “remote control”: allow it there and choose “Share”.',
      buttons: ['Continue'],
      defaultButton: 0,
      cancelButton: 0,
    })
    if (await lent.askToPaste()) return
    explain(
      host,
      'Dictation cannot write for you',
      'You can copy what you say instead. Switch dictation off and on to be asked again.',
    )
  }

  return {
    onKey: keys.add,
    onLost: losses.add,
    start(chord) {
      const wanted = triggerOf(chord)
      if (wanted === trigger) return
      trigger = wanted
      const signal = attempts()
      answered = borrow(chord, wanted, signal).catch((error) => {
        warn(error)
        if (!signal.aborted) refuse('Your desktop could not give it a shortcut.')
      })
    },
    stop() {
      trigger = null
      attempts.abort()
      lent.giveBack()
      own.stop()
    },
    async lentKeys() {
      await answered
      return lent.keys()
    },

    async paste(text, inTerminal) {
      if (!(await isLending)) return own.paste(text, inTerminal)
      const rest = releasedAt + LETTING_GO_MS - clock.monotonic()
      if (rest > 0) await sleep(clock, rest)
      await lent.paste(text)
    },
    insertText: own.insertText,
    cancelTextInsertion: own.cancelTextInsertion,
    dispose() {
      attempts.abort()
      lent.giveBack()
      own.dispose()
    },
  }
}

const warn = (error: unknown) => console.warn('[lentKeys] the desktop lends no keys', error)
