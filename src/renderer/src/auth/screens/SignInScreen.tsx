import type { FormEvent } from 'react'
import { Button } from '@renderer/components/common/Button'
import { FormMessage } from '@renderer/components/common/FormMessage'
import { TextField } from '@renderer/components/common/TextField'

interface SignInScreenProps {
  authConfigReady: boolean
  authReady: boolean
  baseUrl: string | null
  emailConfigured: boolean
  googleSignInEnabled: boolean
  microsoftSignInEnabled: boolean
  email: string
  password: string
  error: string
  isBusy: boolean
  onBack(): void
  onEmailChange(email: string): void
  onPasswordChange(password: string): void
  onSubmit(event: FormEvent): void
  onGoogleLogin(): void
  onMicrosoftLogin(): void
  onOpenRegister(): void
  onRequestPasswordReset(email: string): Promise<void>
  onConfirmPasswordReset(token: string, newPassword: string): Promise<void>
}

export function SignInScreen(props: SignInScreenProps) {
  const { baseUrl, email, password, error, isBusy, onBack, onSubmit, onOpenRegister } = props
  return (
    <section aria-label="Sign in">
      <Button onClick={onBack}>Back</Button>
      <p>{baseUrl}</p>
      <form onSubmit={onSubmit}>
        <TextField
          label="Email"
          type="email"
          value={email}
          onChange={({ target }) => props.onEmailChange(target.value)}
        />
        <TextField
          label="Password"
          type="password"
          value={password}
          onChange={({ target }) => props.onPasswordChange(target.value)}
        />
        <Button variant="primary" type="submit" disabled={isBusy}>
          Sign in with email
        </Button>
      </form>
      <Button onClick={onOpenRegister}>Create account</Button>
      {error && <FormMessage role="alert">{error}</FormMessage>}
    </section>
  )
}
