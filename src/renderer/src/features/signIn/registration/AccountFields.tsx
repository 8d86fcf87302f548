/*
 * Draws the inputs for name, email, invite key and password that registration forms put above
 * their own parts. It keeps no values itself: each input shows a value from auth and hands changes
 * to a setter of auth, so typed details outlast a switch between forms that share the same auth.
 * The form around it brings the submit handler and the button.
 */
import { useId } from 'react'
import type { AuthSessionController, MicrosoftSignIn } from '../authSessionTypes'
import { AuthField, EmailField } from '../screens/AuthField'
import { PasswordGuidance } from './PasswordGuidance'

export interface RegisterFormProps {
  auth: AuthSessionController & MicrosoftSignIn
  /**
   * Makes the button show that it is loading; isDisabled can be true without it.
   */
  isBusy: boolean
  /** While the window is busy, and while it is not known whether somebody is signed in. */
  isDisabled: boolean
}

/** Who the new account is for. */
export function AccountFields({ auth, isDisabled }: Omit<RegisterFormProps, 'isBusy'>) {
  // Ties the password input to its guidance through aria-describedby, so both must get this same
  // id.
  const guidanceId = useId()
  return (
    <>
      <AuthField
        label="Full name"
        name="name"
        autoComplete="name"
        placeholder="Your name"
        value={auth.registerFullName}
        disabled={isDisabled}
        onChange={auth.setRegisterFullName}
      />
      <EmailField
        value={auth.registerEmail}
        disabled={isDisabled}
        onChange={auth.setRegisterEmail}
      />
      {auth.inviteRequired && (
        <AuthField
          label="Invite key"
          name="invite-key"
          autoComplete="off"
          spellCheck={false}
          placeholder="ABCD1234"
          style={{ textTransform: 'uppercase' }}
          required
          value={auth.registerInviteKey}
          disabled={isDisabled}
          onChange={auth.setRegisterInviteKey}
        />
      )}
      <AuthField
        label="Password"
        type="password"
        name="password"
        autoComplete="new-password"
        placeholder="Minimum 8 characters"
        required
        maxLength={256}
        aria-describedby={guidanceId}
        value={auth.registerPassword}
        disabled={isDisabled}
        onChange={auth.setRegisterPassword}
      />
      <PasswordGuidance id={guidanceId} password={auth.registerPassword} />
    </>
  )
}
