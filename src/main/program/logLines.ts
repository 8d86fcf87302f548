import { inspect } from 'node:util'

/** Control characters and those that turn the direction of text; line ends stay in what is no text. */
const UNSAFE = /[\p{Cc}\u061c\u200e\u200f\u2028-\u202e\u2066-\u2069]/gu
const escapeSign = (sign: string) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`

/** What a server or a link says must not look like a line of the log, nor steer the terminal. */
export function logText(value: unknown): string {
  if (typeof value === 'string') return value.replace(UNSAFE, escapeSign)
  return inspect(value).replace(UNSAFE, (sign) => (sign === '\n' ? '\n    ' : escapeSign(sign)))
}

export function escapeLogLines(): void {
  for (const level of ['log', 'info', 'warn', 'error'] as const) {
    const print = console[level].bind(console)
    console[level] = (...values: unknown[]) => print(values.map(logText).join(' '))
  }
}
