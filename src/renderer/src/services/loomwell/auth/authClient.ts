/*
 * Turns signing in, registering and resetting a password into commands on the given transport.
 * Calls that end in a session go through `signIn`, which admits tokens and user together or fails
 * with words for that step. Registering may end in a challenge instead: its token then goes to
 * authRegisterVerify along with the code, or to authRegisterResend. The client itself keeps no
 * tokens, so callers hand them in each time.
 */
import type { JsonRecord } from '@shared/json/records'
import type { CallName } from '@shared/loomwellProtocol/commands'
import type { AuthResponse } from '../../session/authRecords'
import { askOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'
import { parseAuthResponse, parseRegistration, type RegistrationChallenge } from './answers'

interface NewAccount {
  email: string
  password: string
  fullName?: string
  inviteKey?: string
}

/** Signing in to a deployment, before anybody is. */
export interface AuthClient {
  authLogin(email: string, password: string): Promise<AuthResponse>
  authRegister(account: NewAccount): Promise<AuthResponse | RegistrationChallenge>
  authRegisterVerify(challengeToken: string, code: string): Promise<AuthResponse>
  authRegisterResend(challengeToken: string): Promise<void>
  /** Finishes a registration whose challenge is lost. */
  authRegisterRecover(account: NewAccount & { code: string }): Promise<AuthResponse>
  /** Uses the token up. */
  authRefresh(refreshToken: string): Promise<AuthResponse>
  authLogout(refreshToken: string): Promise<void>
  requestPasswordReset(email: string): Promise<void>
  /** The token is the code from the e-mail. */
  confirmPasswordReset(token: string, newPassword: string): Promise<void>
}

const SIGN_IN_REFUSAL = 'Signing in returned an unexpected response. Please try again.'

export function createAuthClient(transport: LoomwellTransport): AuthClient {
  const ask = askOf(transport)
  // The refusal words are for an answer that can't be read; when the request itself fails, that
  // error passes through as it is.
  const signIn = async (command: CallName, args: JsonRecord, refusal = SIGN_IN_REFUSAL) =>
    parseAuthResponse(await ask(command, args), refusal)

  return {
    authLogin: (email, password) => signIn('loomwell_auth_login', { email, password }),
    // Doesn't go through `signIn`, which would refuse a challenge for its lack of tokens.
    authRegister: async (account) =>
      parseRegistration(await ask('loomwell_auth_register', { ...account })),
    authRegisterVerify: (challengeToken, code) =>
      signIn(
        'loomwell_auth_register_verify',
        { challengeToken, code },
        'Registration verification returned an unexpected response. Please try again.',
      ),
    // Awaiting without returning drops the answer, while a failed request still rejects.
    async authRegisterResend(challengeToken) {
      await ask('loomwell_auth_register_resend', { challengeToken })
    },
    // Has to end in a session: another challenge in place of tokens would be refused here.
    authRegisterRecover: (account) =>
      signIn(
        'loomwell_auth_register_recover',
        { ...account },
        'Registration recovery returned an unexpected response. Please try again.',
      ),
    authRefresh: (refreshToken) => signIn('loomwell_auth_refresh', { refreshToken }),
    async authLogout(refreshToken) {
      await ask('loomwell_auth_logout', { refreshToken })
    },
    async requestPasswordReset(email) {
      await ask('loomwell_auth_password_reset_request', { email })
    },
    async confirmPasswordReset(token, newPassword) {
      await ask('loomwell_auth_password_reset_confirm', { token, newPassword })
    },
  }
}
