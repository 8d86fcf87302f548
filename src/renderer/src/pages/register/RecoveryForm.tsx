/*
 * Collects the account fields and a verification code, and hands the joined code to `auth`. The
 * code is state of this component, while the account fields work on `auth` directly; a failed
 * attempt comes back as `auth.registrationRecoveryError` and appears above the button.
 */
import { type FormEvent, useState } from 'react'
import { useFormFocus } from '@renderer/auth/screens/useFormFocus'
import { Button } from '@renderer/components/common/Button'
import { FormMessage } from '@renderer/components/common/FormMessage'
import { AccountFields, type RegisterFormProps } from './AccountFields'
import { emptyCode, VerificationCode } from './VerificationCode'

/** Finishes a registration that was begun elsewhere, or before the window was closed. */
export function RecoveryForm({ auth, isBusy, isDisabled }: RegisterFormProps) {
  const [code, setCode] = useState(emptyCode)
  const form = useFormFocus(isDisabled)

  function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and load a new page.
    event.preventDefault()
    // The parts are joined without a separator: '1', '2', '3' go out as '123'. Nothing waits for
    // the promise here.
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
