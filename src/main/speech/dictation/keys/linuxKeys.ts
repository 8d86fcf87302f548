import koffi from 'koffi'

const CORE_KEYBOARD = 0x0100
/** Key codes of X begin after these; the keyboard hook counts without them. */
const FIRST_CODES = 8
const LAST_LETTER_ROW = 96
const LAYOUTS = [0, 1, 2, 3]

/** Runs with a connection of its own; null without a display. */
function onDisplay<Result>(run: (display: unknown) => Result): Result | null {
  const x11 = koffi.load('libX11.so.6')
  const open = x11.func('void *XOpenDisplay(const char *name)')
  const close = x11.func('int XCloseDisplay(void *display)')
  const display: unknown = open(null)
  if (!display) return null
  try {
    return run(display)
  } finally {
    close(display)
  }
}

/**
 * The key that writes a letter on the layout in use, by its place. A layout without Latin letters leaves shortcuts
 * to the person's other ones. Null where no layout has the letter.
 */
export function placeOfLetter(letter: string): number | null {
  const x11 = koffi.load('libX11.so.6')
  const readState = x11.func('int XkbGetState(void *display, unsigned int device, void *state)')
  const symbolOf = x11.func(
    'unsigned long XkbKeycodeToKeysym(void *display, unsigned int code, int layout, int level)',
  )
  return onDisplay((display) => {
    const state = new Uint8Array(64)
    readState(display, CORE_KEYBOARD, state)
    const [current = 0] = state
    // The symbol of a Latin letter is its character code.
    const wanted = letter.toLowerCase().charCodeAt(0)
    for (const layout of [current, ...LAYOUTS]) {
      for (let code = FIRST_CODES + 1; code <= LAST_LETTER_ROW; code += 1) {
        if (Number(symbolOf(display, code, layout, 0)) === wanted) return code - FIRST_CODES
      }
    }
    return null
  })
}

/**
 * Presses keys as a keyboard does. The keyboard hook would send them as a letter from one program to another, which
 * GTK programs and terminals throw away.
 */
export function tapKey(key: number, modifiers: readonly number[]): void {
  const press = koffi
    .load('libXtst.so.6')
    .func('int XTestFakeKeyEvent(void *display, unsigned int code, int isPress, unsigned long ms)')
  const keys = [...modifiers, key].map((each) => each + FIRST_CODES)
  const isTapped = onDisplay((display) => {
    for (const code of keys) press(display, code, 1, 0)
    for (const code of keys.toReversed()) press(display, code, 0, 0)
    return true
  })
  if (!isTapped) throw new Error('The display is gone.')
}
