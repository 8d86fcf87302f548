import { waitPatiently } from '../patience'

/** Longer than desktops wait before they repeat a key that is held. */
const FIRST_REPEAT_MS = 1500
/** Many times the pause between two repeats. */
const NEXT_REPEAT_MS = 300

/**
 * Tells when a shortcut is held and let go. GNOME repeats that it is active like any key that is held, and falls
 * silent without a word when Control or Alt goes up before the last key.
 */
export function followHold(tell: (isHeld: boolean) => void, askDesktop: () => Promise<unknown>) {
  let repeats = /gnome/i.test(process.env.XDG_CURRENT_DESKTOP ?? '')
  let isHeld = false
  let silence = new AbortController()

  function end() {
    silence.abort()
    if (isHeld) tell((isHeld = false))
  }
  return {
    activated() {
      silence.abort()
      silence = new AbortController()
      if (repeats) {
        const pause = isHeld ? NEXT_REPEAT_MS : FIRST_REPEAT_MS
        waitPatiently(pause, askDesktop, silence.signal).then(end, () => {
          // It was repeated.
        })
      }
      if (!isHeld) tell((isHeld = true))
    },
    deactivated() {
      // It was held all the time: somebody has switched off that keys repeat.
      if (!isHeld) repeats = false
      end()
    },
  }
}
