import koffi from 'koffi'

const CORE_KEYBOARD = 0x0100
/** Key codes of X begin after these; the keyboard hook counts without them. */
const FIRST_CODES = 8
const LAST_LETTER_ROW = 96
const LAYOUTS = [0, 1, 2, 3]

/**
 * The key that writes a letter on the layout in use, by its place. A layout without Latin letters leaves shortcuts
 * to the person's other ones. Null where no layout has the letter.
 */
export function placeOfLetter(letter: string): number | null {
  const x11 = koffi.load('libX11.so.6')
  const open = x11.func('void *XOpenDisplay(const char *name)')
  const close = x11.func('int XCloseDisplay(void *display)')
  const readState = x11.func('int XkbGetState(void *display, unsigned int device, void *state)')
  const symbolOf = x11.func(
    'unsigned long XkbKeycodeToKeysym(void *display, unsigned int code, int layout, int level)',
  )

  const display: unknown = open(null)
  if (!display) return null
  try {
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
  } finally {
    close(display)
  }
}
