/*
 * Shows the e-mail and password form with the provider buttons below it, or the password reset in
 * place of both. The reset state belongs to the caller, who makes it with `usePasswordReset` and
 * passes it in, so that whatever surrounds the form can read it and change it too. E-mail and
 * password come in as props and go back through callbacks; nothing typed is kept here. While a
 * browser sign-in can be cancelled, the waiting notice takes the place of the link to
 * registration.
 */
import { type FormEvent, useId, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { classNames } from '@renderer/kit/controls/classNames'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { LoadingLabel } from '@renderer/kit/controls/LoadingLabel'
import { AuthDivider } from './AuthDivider'
import { AuthField, EmailField } from './AuthField'
import { BrowserWait } from './BrowserWait'
import { PasswordResetFlow } from './PasswordResetFlow'
import './SignInForm.css'
import { SocialLoginButtons } from './SocialLoginButtons'
import { useFormFocus } from './useFormFocus'

/** What the sign-in screen and the sign-in dialog have in common. */
export interface SignInProps {
  /** The deployment has said who may register. */
  authConfigReady: boolean
  emailConfigured: boolean
  googleSignInEnabled: boolean
  microsoftSignInEnabled?: boolean
  email: string
  password: string
  error: string
  isBusy: boolean
  onEmailChange(email: string): void
  onPasswordChange(password: string): void
  onSubmit(event: FormEvent): void
  onGoogleLogin(): void
  onMicrosoftLogin?(): void
  /** Given while the person signs in to a provider in their own browser. */
  onCancelBrowser?(): void
  onOpenRegister(): void
  onRequestPasswordReset(email: string): Promise<void>
  onConfirmPasswordReset(code: string, newPassword: string): Promise<void>
}

/** `left` or `done` until the next attempt to sign in, which has something newer to say. */
type PasswordReset = 'none' | 'open' | 'left' | 'done'

/**
 * For the component around the form, not for the form itself. Each call makes a state of its own,
 * so the pair must come from one call and be handed on, or the heading and the form would
 * disagree.
 */
export const usePasswordReset = () => useState<PasswordReset>('none')

interface SignInFormProps extends SignInProps {
  reset: ReturnType<typeof usePasswordReset>
  /** It is not known yet whether somebody is signed in. */
  isWaiting?: boolean
  /** In a dialog an error stands beside the button, on a screen above the fields. */
  isDialog?: boolean
  register: { question: string; answer: string }
}

/** The form for signing in, or in its place the one for a forgotten password. */
export function SignInForm({ reset: [reset, setReset], ...props }: SignInFormProps) {
  // The password form is unmounted while the reset is open. It therefore mounts afresh on the way
  // back, and `useFormFocus` chooses a field again.
  if (reset === 'open') {
    return (
      <PasswordResetFlow
        email={props.email}
        onEmailChange={props.onEmailChange}
        onRequestReset={props.onRequestPasswordReset}
        onConfirmReset={props.onConfirmPasswordReset}
        onSuccess={() => {
          // The old password is worthless now. With an address filled in and the password empty,
          // the focus lands on the password field when the form returns.
          props.onPasswordChange('')
          setReset('done')
        }}
      />
    )
  }
  // `isWaiting` may be left out, which counts as not waiting; the comparison keeps the result a
  // plain boolean.
  const isDisabled = props.isBusy || props.isWaiting === true
  return (
    <>
      <PasswordForm
        {...props}
        isDisabled={isDisabled}
        hasNewPassword={reset === 'done'}
        isNewAttempt={reset !== 'none'}
        onForgotten={() => setReset('open')}
        onSubmit={(event) => {
          // An Enter too many after the new password is no attempt yet.
          if (props.password || reset === 'left') setReset('none')
          // Passed on even without a password. After `done` an empty submit leaves the state
          // alone, so the complaint about missing input stays hidden behind the notice of success;
          // after `left` the state is `none` by now and the complaint shows.
          props.onSubmit(event)
        }}
      />
      <ProviderChoice {...props} isDisabled={isDisabled} onChoice={() => setReset('none')} />
      {props.onCancelBrowser ? (
        <BrowserWait onCancel={props.onCancelBrowser} />
      ) : (
        <p
          className={classNames(
            'auth-alternative',
            !props.authConfigReady && 'auth-alternative--early',
          )}
        >
          {props.register.question}{' '}
          <Button
            variant="link"
            waiting={props.isBusy || !props.authConfigReady}
            onClick={props.onOpenRegister}
          >
            {props.register.answer}
          </Button>
        </p>
      )}
    </>
  )
}

interface PasswordFormProps extends Omit<SignInFormProps, 'reset'> {
  isDisabled: boolean
  hasNewPassword: boolean
  /** What went wrong before the password was to be reset is over. */
  isNewAttempt: boolean
  onForgotten(): void
}

function PasswordForm(props: PasswordFormProps) {
  const { isDisabled, hasNewPassword, isNewAttempt, isDialog } = props
  const form = useFormFocus(isDisabled)
  const errorId = useId()
  // Falsy when there is nothing to tell or the error is older than the reset. That one value
  // decides both whether a message is rendered and whether the password field points to it with
  // `aria-describedby`, so the field can't refer to an id that is absent.
  const error = !isNewAttempt && props.error && (
    <FormMessage id={errorId} role={isDialog ? undefined : 'alert'} className="auth-notice">
      {props.error}
    </FormMessage>
  )
  return (
    <form ref={form} className="auth-form" noValidate onSubmit={props.onSubmit}>
      {hasNewPassword && (
        <FormMessage tone="ok" role="status" className="auth-notice">
          Password updated. Sign in with your new password.
        </FormMessage>
      )}
      {!isDialog && error}
      <EmailField value={props.email} disabled={isDisabled} onChange={props.onEmailChange} />
      <AuthField
        label="Password"
        type="password"
        name="password"
        autoComplete="current-password"
        placeholder="Enter your password"
        aria-describedby={error ? errorId : undefined}
        value={props.password}
        disabled={isDisabled}
        onChange={props.onPasswordChange}
      />
      <div className="sign-in-forgotten">
        {props.emailConfigured && (
          <Button variant="link" waiting={isDisabled} onClick={props.onForgotten}>
            Forgot password?
          </Button>
        )}
      </div>
      {isDialog && error}
      <Button type="submit" variant="primary" size="lg" block waiting={isDisabled}>
        {isDisabled ? <LoadingLabel label="Signing in" /> : 'Sign in with email'}
      </Button>
    </form>
  )
}

interface ProviderChoiceProps extends Pick<
  SignInProps,
  'googleSignInEnabled' | 'microsoftSignInEnabled' | 'onGoogleLogin' | 'onMicrosoftLogin'
> {
  isDisabled: boolean
  onChoice(): void
}

function ProviderChoice({ isDisabled, onChoice, ...props }: ProviderChoiceProps) {
  // A provider needs both its flag and its callback, since the Microsoft ones are optional. With
  // the flag on and no callback the result is `undefined`, and the button is left out.
  const action = (isEnabled: boolean | undefined, signIn: (() => void) | undefined) =>
    isEnabled && signIn
      ? () => {
          // First, so that the reset state is back at `none` and an error from this very attempt
          // is not held back as an old one.
          onChoice()
          signIn()
        }
      : undefined
  const google = action(props.googleSignInEnabled, props.onGoogleLogin)
  const microsoft = action(props.microsoftSignInEnabled, props.onMicrosoftLogin)
  // Without a provider the divider would separate the form from nothing.
  if (!google && !microsoft) return null
  return (
    <>
      <AuthDivider />
      <SocialLoginButtons google={google} microsoft={microsoft} waiting={isDisabled} />
    </>
  )
}
