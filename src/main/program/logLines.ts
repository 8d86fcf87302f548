import { inspect } from 'node:util'
import { UNSAFE_SIGNS } from '@shared/text/plainLine'

const escapeSign = (sign: string) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`

/** What a server or a link says must not look like a line of the log, nor steer the terminal. */
export function logText(value: unknown): string {
  if (typeof value === 'string') return value.replace(UNSAFE_SIGNS, escapeSign)
  return inspect(value).replace(UNSAFE_SIGNS, (sign) =>
    sign === '\n' ? '\n    ' : escapeSign(sign),
  )
}

export function escapeLogLines(): void {
  for (const level of ['log', 'info', 'warn', 'error'] as const) {
    const print = console[level].bind(console)
    console[level] = (...values: unknown[]) => print(values.map(logText).join(' '))
  }
}
