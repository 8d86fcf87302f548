/*
 * Collects the digits and hands them to auth as one string. The digits live in this component,
 * while errors, notices and the challenge behind them belong to auth, so neither a refused code
 * nor a request for another one empties the boxes by itself.
 */
import { type FormEvent, useState } from 'react'
import { useFormFocus } from '../screens/useFormFocus'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import type { RegisterFormProps } from './AccountFields'
import { emptyCode, VerificationCode } from './VerificationCode'

/** The code that proves an address, as soon as the deployment has sent it. */
export function VerificationForm({ auth, isBusy, isDisabled }: RegisterFormProps) {
  // The function is passed and not called, so React uses it for the initial state only.
  const [code, setCode] = useState(emptyCode)
  const form = useFormFocus(isDisabled)
  // An empty box is falsy but "0" is a truthy string, so 000000 counts as whole.
  const isWhole = code.every(Boolean)

  function submit(event: FormEvent) {
    event.preventDefault()
    // The handler checks for itself and does not rely on the state of the button. Joining without
    // a separator turns '1', '2', '3', '4', '5', '6' into '123456'.
    if (isWhole) void auth.verifyRegistrationCode(code.join(''))
  }

  return (
    <form ref={form} className="auth-form" noValidate onSubmit={submit}>
      <VerificationCode
        value={code}
        disabled={isDisabled}
        invalid={auth.registrationVerificationError !== ''}
        onChange={setCode}
      />
      {auth.registrationVerificationError && (
        <FormMessage role="alert">{auth.registrationVerificationError}</FormMessage>
      )}
      {auth.registrationVerificationNotice && (
        <FormMessage role="status" tone="neutral">
          {auth.registrationVerificationNotice}
        </FormMessage>
      )}
      <Button
        type="submit"
        variant="primary"
        size="lg"
        block
        loading={isBusy}
        waiting={!auth.authReady}
        disabled={!isWhole && 'Enter all six digits first.'}
      >
        Verify email
      </Button>
      <Button size="lg" block waiting={isDisabled} onClick={auth.resendRegistrationCode}>
        Resend code
      </Button>
    </form>
  )
}
