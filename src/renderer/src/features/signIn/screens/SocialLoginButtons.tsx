/*
 * Draws one button for each provider that comes with an action, with label and logo looked up in a
 * table by the provider's key. The remaining props, such as `waiting`, go to both buttons alike,
 * so they are held back together while a sign-in runs.
 */
import type { ReactNode } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import type { Pressable } from '@renderer/kit/controls/pressable'

interface SocialLoginButtonsProps extends Pressable {
  /**
   * The result is ignored: an action may return a promise, but nobody here waits for it or catches
   * its failure.
   */
  google?(): unknown
  microsoft?(): unknown
}

/** Signing in with an account elsewhere. A provider without an action is not offered. */
export const SocialLoginButtons = ({ google, microsoft, ...state }: SocialLoginButtonsProps) => (
  <div className="social-login" role="group" aria-label="Sign in with a provider">
    {google && <SocialLoginButton {...state} provider="google" onPress={google} />}
    {microsoft && <SocialLoginButton {...state} provider="microsoft" onPress={microsoft} />}
  </div>
)

interface SocialLoginButtonProps extends Pressable {
  /**
   * Taken from the table, so a key without a label and a logo does not compile. A new provider
   * needs its entry there first.
   */
  provider: keyof typeof PROVIDERS
  onPress(): unknown
}

/**
 * `onPress` is called without arguments, so the click event does not reach the action as a
 * parameter. The table stands further down as a `const`, which works because it is read when a
 * button renders, after the module has been evaluated.
 */
function SocialLoginButton({ provider, onPress, ...state }: SocialLoginButtonProps) {
  const { label, logo } = PROVIDERS[provider]
  return (
    <Button {...state} size="lg" block onClick={() => onPress()}>
      <svg viewBox="0 0 18 18" width="18" height="18" aria-hidden="true">
        {logo}
      </svg>
      Continue with {label}
    </Button>
  )
}

/** The logos keep the colours that their owners gave them. */
const PROVIDERS = {
  google: {
    label: 'Google',
    logo: (
      <>
        <path
          fill="#4285F4"
          d="M17.64 9.2c0-.64-.06-1.25-.16-1.84H9v3.48h4.84a4.14 4.14 0 0 1-1.8 2.72v2.26h2.92c1.7-1.57 2.68-3.88 2.68-6.62Z"
        />
        <path
          fill="#34A853"
          d="M9 18c2.43 0 4.47-.8 5.96-2.18l-2.91-2.26c-.81.54-1.84.86-3.05.86-2.34 0-4.33-1.58-5.04-3.71H.96v2.33A9 9 0 0 0 9 18Z"
        />
        <path
          fill="#FBBC05"
          d="M3.96 10.71a5.4 5.4 0 0 1 0-3.42V4.96H.96a9 9 0 0 0 0 8.08l3-2.33Z"
        />
        <path
          fill="#EA4335"
          d="M9 3.58c1.32 0 2.51.45 3.44 1.35l2.58-2.58A9 9 0 0 0 .96 4.96l3 2.33C4.67 5.16 6.66 3.58 9 3.58Z"
        />
      </>
    ),
  },
  microsoft: {
    label: 'Microsoft',
    logo: (
      <>
        <path fill="#F25022" d="M0 0h8.55v8.55H0z" />
        <path fill="#7FBA00" d="M9.45 0H18v8.55H9.45z" />
        <path fill="#00A4EF" d="M0 9.45h8.55V18H0z" />
        <path fill="#FFB900" d="M9.45 9.45H18V18H9.45z" />
      </>
    ),
  },
} satisfies Record<string, { label: string; logo: ReactNode }>
