const MODIFIER = /^(Control|Ctrl|Alt|Shift|Meta)(Left|Right)?$/

/** The name of a key in a chord. It is the page's code for the key, only that a modifier has no side. */
export function keyToken(name: string): string {
  const modifier = MODIFIER.exec(name)?.[1]
  if (modifier) return modifier === 'Ctrl' ? 'Control' : modifier
  if (/^[A-Z]$/.test(name)) return `Key${name}`
  return /^\d$/.test(name) ? `Digit${name}` : name
}

/** Tokens by key code; the first name of a code counts. */
export function keyTokens(keys: Readonly<Record<string, number>>): ReadonlyMap<number, string> {
  const tokens = new Map<number, string>()
  for (const [name, code] of Object.entries(keys)) {
    if (!tokens.has(code)) tokens.set(code, keyToken(name))
  }
  return tokens
}
