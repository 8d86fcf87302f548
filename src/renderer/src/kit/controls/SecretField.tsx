import type { ComponentProps } from 'react'
import { TextField } from './TextField'

/** "new-password" is the only word that keeps browsers from filling in a password of their own. */
export const SECRET_INPUT = {
  type: 'password',
  autoComplete: 'new-password',
  spellCheck: false,
} as const

/**
 * A key, a token or a password that somebody types once. Keep it in the state of the dialog or panel, so that it is
 * gone with it, and name it in the `secrets` of the save.
 */
export const SecretField = (props: ComponentProps<typeof TextField>) => (
  <TextField {...props} {...SECRET_INPUT} />
)
