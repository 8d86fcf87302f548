const MODIFIERS: Readonly<Record<string, { mac: string; other: string }>> = {
  Control: { mac: '⌃', other: 'Ctrl' },
  Alt: { mac: '⌥', other: 'Alt' },
  Meta: { mac: '⌘', other: 'Win' },
  Shift: { mac: '⇧', other: 'Shift' },
}

/** "ControlLeft" names a modifier, "ArrowLeft" does not. */
const modifierOf = (code: string) => MODIFIERS[code.replace(/(Left|Right)$/, '')]

/** What is printed on the key, whichever side of the keyboard it is on. */
export function keyLabel(code: string, isMac: boolean): string {
  const modifier = modifierOf(code)
  if (modifier) return isMac ? modifier.mac : modifier.other
  return code.replace(/^(Key|Digit)(?=.$)/, '')
}

/** All of them, as they are printed on the keys. */
export const modifierLabels = (isMac: boolean): string =>
  Object.values(MODIFIERS)
    .map(({ mac, other }) => (isMac ? mac : other))
    .join(isMac ? ' ' : ', ')

/** Such a key is for writing: held alone, it would write. */
export const isPlainKey = (keys: readonly string[]): boolean =>
  keys.length === 1 && keys.every((key) => !modifierOf(key))

/** The text is inserted with this key, which is still down when the person lets go a little late. */
export function isPasteKey(keys: readonly (string | number)[], isMac: boolean): boolean {
  const [only] = keys
  const paste = isMac ? /^Meta(Left|Right)$/ : /^Control(Left|Right)$/
  return keys.length === 1 && paste.test(String(only))
}
