/*
 * Asks for the account details together with a verification code and hands them over in one step.
 * The details live in auth, while the code lives in this form and is lost when it goes away.
 */
import { type FormEvent, useState } from 'react'
import { useFormFocus } from '../screens/useFormFocus'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { AccountFields, type RegisterFormProps } from './AccountFields'
import { emptyCode, VerificationCode } from './VerificationCode'

/** Finishes a registration that was begun elsewhere, or before the window was closed. */
export function RecoveryForm({ auth, isBusy, isDisabled }: RegisterFormProps) {
  // Kept in parts, as VerificationCode edits it, and joined into one string on submit.
  const [code, setCode] = useState(emptyCode)
  const form = useFormFocus(isDisabled)

  function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // Nothing waits for the result here; a failure appears through registrationRecoveryError.
    void auth.recoverRegistrationWithCode(code.join(''))
  }

  return (
    <form ref={form} className="auth-form" noValidate onSubmit={submit}>
      <AccountFields auth={auth} isDisabled={isDisabled} />
      <VerificationCode value={code} disabled={isDisabled} onChange={setCode} />
      {auth.registrationRecoveryError && (
        <FormMessage role="alert">{auth.registrationRecoveryError}</FormMessage>
      )}
      <Button
        type="submit"
        variant="primary"
        size="lg"
        block
        loading={isBusy}
        disabled={isDisabled}
      >
        Finish registration
      </Button>
    </form>
  )
}
