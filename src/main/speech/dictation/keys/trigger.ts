const MODIFIERS: Readonly<Record<string, string>> = {
  Control: 'CTRL',
  Alt: 'ALT',
  Shift: 'SHIFT',
  Meta: 'LOGO',
}
const CAPITALISED = /^(F\d+|Tab|Insert|Delete|Home|End|Pause)$/

/** A chord as desktops write shortcuts. They want a key beside the modifiers, so the space bar joins them. */
export function triggerOf(chord: readonly string[]): string {
  const modifiers = chord.flatMap((token) => MODIFIERS[token] ?? [])
  const key = chord.findLast((token) => !(token in MODIFIERS)) ?? 'Space'
  const name = key.replace(/^(Key|Digit)(?=.$)/, '')
  return [...modifiers, CAPITALISED.test(name) ? name : name.toLowerCase()].join('+')
}
