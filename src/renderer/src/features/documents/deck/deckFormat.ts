/** The lines of a text, and where its front matter ends; null for a text that has none. */
function readFrontMatter(content: string) {
  const lines = content.replace(/^\uFEFF/, '').split(/\r\n?|\n/)
  const isRule = (line: string) => line.trim() === '---'
  if (!isRule(lines[0] ?? '')) return null
  const end = lines.findIndex((line, index) => index > 0 && isRule(line))
  return {
    keys: lines.slice(1, end < 0 ? undefined : end),
    rest: end < 0 ? null : lines.slice(end + 1),
  }
}

const MARKER = /^\s*deck\s*:\s*["']?reveal["']?\s*(?:#.*)?$/i

/** A deck is Markdown whose front matter says `deck: reveal`, whether or not that is closed. */
export const hasDeckFrontMatter = (content: string): boolean =>
  readFrontMatter(content)?.keys.some((line) => MARKER.test(line)) ?? false

/** The slides as the framework reads them. */
export const slideMarkdownOf = (content: string): string =>
  readFrontMatter(content)?.rest?.join('\n') ?? content

/** What the author of a deck has chosen for all of its slides. */
export interface DeckTokens {
  theme?: string
  accent?: string
  accentFg?: string
  font?: string
}

/** A value stands in a style rule, and must not end it. */
const isSafeColor = (value: string): boolean =>
  !/[;{}\\<>]|url\s*\(/i.test(value) &&
  /^(?:#[\da-fA-F]{3,8}|(?:rgba?|hsla?|oklch)\(.*\)|[a-zA-Z]{1,30})$/.test(value)
/** A quote that stays open would take the rest of the rule along. */
const isSafeFont = (value: string): boolean =>
  /^(?:[a-zA-Z\d ,()-]|"[a-zA-Z\d ,'()-]*"|'[a-zA-Z\d ,"()-]*')+$/.test(value)

const TOKENS: [name: keyof DeckTokens, key: RegExp, isValid: (value: string) => boolean][] = [
  ['theme', /^theme\s*:/i, (value) => value === 'light' || value === 'dark'],
  ['accent', /^accent\s*:/i, isSafeColor],
  ['accentFg', /^accent_?fg\s*:/i, isSafeColor],
  ['font', /^font\s*:/i, isSafeFont],
]

/** Without its quotes, and without a comment behind it. */
function valueIn(text: string): string {
  const value = text
    .trim()
    .replace(/\s#.*$/, '')
    .trim()
  return (/^(["'])((?:(?!\1).)*)\1$/.exec(value)?.[2] ?? value).trim()
}

/** The first valid value of each key counts; all others are ignored. */
export function deckTokensOf(content: string): DeckTokens {
  const tokens: DeckTokens = {}
  for (const line of readFrontMatter(content)?.keys ?? []) {
    for (const [name, key, isValid] of TOKENS) {
      const text = line.trim()
      if (tokens[name] !== undefined || !key.test(text)) continue
      const value = valueIn(text.replace(key, ''))
      if (isValid(value)) tokens[name] = value
    }
  }
  return tokens
}

const FALLBACK_FONTS = 'ui-sans-serif,-apple-system,sans-serif'

/** A style element with what the author has chosen; empty when the theme decides all. */
export function tokenStyleOf({ accent, accentFg, font }: DeckTokens): string {
  const rules = [
    accent && `--lw-accent:${accent}`,
    accentFg && `--lw-accent-fg:${accentFg}`,
    font && `--lw-font-sans:${font},${FALLBACK_FONTS}`,
  ].filter(Boolean)
  return rules.length > 0 ? `<style>.reveal{${rules.join(';')}}</style>` : ''
}
