/*
 * Leads through a password reset in three steps: request a code for an address, type the code,
 * choose the new password. The address belongs to the parent, the step and the code to
 * PasswordResetFlow, and errors to the step that shows them. The code is sent only in the last
 * step, together with the password, so a wrong one is noticed there. The steps share StepForm for
 * their layout, and those with a request use useStep to run it.
 */
import { type FormEvent, type ReactNode, useId, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { CodeBoxes } from '@renderer/kit/controls/CodeBoxes'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { formatAuthUiError } from '../authErrors'
import { normalizePasswordResetCode, PASSWORD_RESET_CODE_LENGTH } from '../passwordResetCode'
import { AuthField, EmailField } from './AuthField'
import { useFormFocus } from './useFormFocus'

interface PasswordResetFlowProps {
  /** The address that the person signs in with, too. */
  email: string
  /**
   * Called for each edit, and once more with the normalized address after a successful request.
   */
  onEmailChange(email: string): void
  /**
   * Has to reject on failure, since the flow moves on as soon as the promise resolves. The same
   * holds for onConfirmReset.
   */
  onRequestReset(email: string): Promise<void>
  onConfirmReset(code: string, newPassword: string): Promise<void>
  onSuccess(): void
}

/**
 * Also given to the fields as minLength, but the form has noValidate, so the comparison in confirm
 * is what enforces it.
 */
const MIN_PASSWORD_LENGTH = 12
const EMAIL_ADDRESS = /^[^\s@]+@[^\s@]+\.[^\s@]+$/

/** A code by e-mail, and with it a new password. */
export function PasswordResetFlow(props: PasswordResetFlowProps) {
  const [step, setStep] = useState<'email' | 'code' | 'password'>('email')
  // Kept here because CodeStep is gone by the time the password step needs the code.
  const [code, setCode] = useState(Array<string>(PASSWORD_RESET_CODE_LENGTH).fill(''))

  switch (step) {
    case 'email':
      return <EmailStep {...props} onDone={() => setStep('code')} />
    case 'code':
      return <CodeStep code={code} onCodeChange={setCode} onDone={() => setStep('password')} />
    case 'password':
      return <PasswordStep {...props} code={code.join('')} />
  }
}

/** One step: runs its request, and says what went wrong. */
function useStep() {
  const [error, setError] = useState('')
  const [isBusy, setBusy] = useState(false)

  // A failed request is turned into an error text and not thrown, so callers cannot tell from the
  // promise how it ended. Whatever should follow a success belongs inside the request function,
  // after its await.
  async function run(request: () => Promise<void>, wordFailure: (failure: unknown) => string) {
    setError('')
    setBusy(true)
    try {
      await request()
    } catch (failure) {
      setError(wordFailure(failure))
    }
    // Reached after success and failure alike, because the catch keeps the rejection. Without it a
    // failed step would stay busy and could not be tried again.
    setBusy(false)
  }

  return { error, setError, isBusy, run }
}

interface StepFormProps {
  heading: string
  text: string
  /**
   * Lets a field inside the form refer to this text through aria-describedby.
   */
  textId?: string
  error: string
  /**
   * Left out by the code step, which has no request to wait for.
   */
  isBusy?: boolean
  button: string
  onSubmit(): void
  children: ReactNode
}

function StepForm({
  heading,
  text,
  textId,
  error,
  isBusy = false,
  button,
  ...props
}: StepFormProps) {
  const form = useFormFocus(isBusy)

  function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault()
    props.onSubmit()
  }

  return (
    <form ref={form} className="auth-form" noValidate onSubmit={submit}>
      <div>
        <h2 className="password-reset-heading">{heading}</h2>
        <p className="auth-screen-text" id={textId}>
          {text}
        </p>
      </div>
      {props.children}
      {error && <FormMessage role="alert">{error}</FormMessage>}
      <Button type="submit" variant="primary" size="lg" block loading={isBusy}>
        {button}
      </Button>
    </form>
  )
}

interface EmailStepProps extends PasswordResetFlowProps {
  onDone(): void
}

function EmailStep({ email, onEmailChange, onRequestReset, onDone }: EmailStepProps) {
  const { error, setError, isBusy, run } = useStep()
  const textId = useId()

  async function request() {
    const address = email.trim().toLowerCase()
    if (!EMAIL_ADDRESS.test(address)) return setError('Enter a valid email address.')
    await run(
      async () => {
        // The order matters: if this rejects, the two calls after it are skipped, and the person
        // stays on this step with the address as typed.
        await onRequestReset(address)
        onEmailChange(address)
        onDone()
      },
      // What the server says could tell strangers who has an account.
      () => 'Unable to send reset instructions. Please try again.',
    )
  }

  return (
    <StepForm
      heading="Get a reset code"
      text="Enter your email and we'll send instructions if an account uses that address."
      textId={textId}
      error={error}
      isBusy={isBusy}
      button="Send reset code"
      onSubmit={request}
    >
      <EmailField
        value={email}
        required
        disabled={isBusy}
        aria-describedby={textId}
        aria-invalid={error !== ''}
        onChange={onEmailChange}
      />
    </StepForm>
  )
}

interface CodeStepProps {
  code: readonly string[]
  onCodeChange(code: string[]): void
  onDone(): void
}

/**
 * Checks only that no box is empty. The error also marks the boxes as invalid, and stays until the
 * step is left, which happens once all are filled.
 */
function CodeStep({ code, onCodeChange, onDone }: CodeStepProps) {
  const [error, setError] = useState('')
  const textId = useId()
  return (
    <StepForm
      heading="Enter your code"
      text="Enter the 8-character code from your email. The code is not case-sensitive."
      textId={textId}
      error={error}
      button="Continue"
      onSubmit={() =>
        code.every(Boolean) ? onDone() : setError('Enter the 8-character code from your email.')
      }
    >
      <CodeBoxes
        label="Password reset code"
        boxLabel={(position) => `Code character ${position} of ${PASSWORD_RESET_CODE_LENGTH}`}
        dashAfter={PASSWORD_RESET_CODE_LENGTH / 2}
        pattern="[A-Za-z0-9]"
        normalize={normalizePasswordResetCode}
        value={code}
        invalid={error !== ''}
        aria-describedby={textId}
        onChange={onCodeChange}
      />
    </StepForm>
  )
}

interface PasswordStepProps extends Pick<
  PasswordResetFlowProps,
  'email' | 'onConfirmReset' | 'onSuccess'
> {
  code: string
}

function PasswordStep({ email, code, onConfirmReset, onSuccess }: PasswordStepProps) {
  const { error, setError, isBusy, run } = useStep()
  // Both entries live in this step alone and never reach the parent, apart from the password
  // handed to onConfirmReset.
  const [newPassword, setNewPassword] = useState('')
  const [confirmation, setConfirmation] = useState('')

  async function confirm() {
    // Checked before the comparison, so two short entries that differ get the message about the
    // length. Eleven characters are refused, twelve pass.
    if (newPassword.length < MIN_PASSWORD_LENGTH) {
      return setError('Password must be at least 12 characters long.')
    }
    if (newPassword !== confirmation) return setError('Passwords do not match.')
    await run(
      async () => {
        // If the server refuses, onSuccess is not called and both fields keep their text for
        // another try. Here the failure itself goes into the wording, with the sentence below as
        // the fallback.
        await onConfirmReset(code, newPassword)
        onSuccess()
      },
      (failure) =>
        formatAuthUiError(failure, 'The code or password could not be accepted. Please try again.'),
    )
  }

  // Shared by both fields, so that they have the same limits and are locked together while the
  // request runs.
  const field = {
    type: 'password',
    autoComplete: 'new-password',
    minLength: MIN_PASSWORD_LENGTH,
    required: true,
    disabled: isBusy,
  }
  return (
    <StepForm
      heading="Choose a new password"
      text="Use at least 12 characters, then confirm your new password."
      error={error}
      isBusy={isBusy}
      button="Set new password"
      onSubmit={confirm}
    >
      {/* Tells password managers whose password it is. */}
      <input
        className="visually-hidden"
        type="email"
        autoComplete="username"
        value={email}
        readOnly
        tabIndex={-1}
        aria-hidden="true"
      />
      <AuthField label="New password" {...field} value={newPassword} onChange={setNewPassword} />
      <AuthField
        label="Confirm new password"
        {...field}
        value={confirmation}
        onChange={setConfirmation}
      />
    </StepForm>
  )
}
