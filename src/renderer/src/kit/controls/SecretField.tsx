import type { ComponentProps } from 'react'
import { TextField } from './TextField'

const isFirefox = globalThis.navigator?.userAgent.includes('Firefox/')

/**
 * Called a code, so that browsers don't offer to store it as the person's own password. Firefox would fill in that
 * password then: there it is called a new one.
 */
export const SECRET_INPUT = {
  type: 'password',
  autoComplete: isFirefox ? 'new-password' : 'one-time-code',
  spellCheck: false,
} as const

/**
 * A key, a token or a password that somebody types once. Keep it in the state of the dialog or panel, so that it is
 * gone with it, and name it in the `secrets` of the save.
 */
export const SecretField = (props: ComponentProps<typeof TextField>) => (
  <TextField {...props} {...SECRET_INPUT} />
)
