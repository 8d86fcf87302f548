/*
 * Turns untyped answers about accounts into typed records, or throws InvalidAnswerError with words
 * for the step that failed. A sign-in needs complete tokens as well as a readable user. A
 * registration may bring a challenge instead, and whatever isn't marked as one is judged as a
 * sign-in.
 */
import { having, number, text, type Check } from '@shared/json/checks'
import { isRecord, recordOf, textOf } from '@shared/json/records'
import type { AuthResponse, AuthTokens } from '../../session/authRecords'
import { parseCurrentUser } from '../../session/parseCurrentUser'
import { InvalidAnswerError } from '../invalidAnswer'

const isAuthTokens: Check<AuthTokens> = having({
  access_token: text,
  refresh_token: text,
  expires_in: number,
  token_type: text,
})

/** Admits the answer to a sign-in, or fails with the given words. */
export function parseAuthResponse(answer: unknown, refusal: string): AuthResponse {
  const { tokens, user } = recordOf(answer)
  const currentUser = parseCurrentUser(user)
  if (!isAuthTokens(tokens) || !currentUser) throw new InvalidAnswerError(refusal)
  // Copying by name leaves behind whatever else the answer put beside these four.
  const { access_token, refresh_token, expires_in, token_type } = tokens
  return { tokens: { access_token, refresh_token, expires_in, token_type }, user: currentUser }
}

/** An account that exists only once the code from an e-mail is entered. */
export interface RegistrationChallenge {
  verification_required: true
  challenge_token: string
}

/**
 * The member's presence is enough to go by, because parseAuthResponse builds its result from
 * `tokens` and `user` alone.
 */
export const isRegistrationChallenge = (
  answer: AuthResponse | RegistrationChallenge,
): answer is RegistrationChallenge => 'verification_required' in answer

export function parseRegistration(answer: unknown): AuthResponse | RegistrationChallenge {
  if (!isRecord(answer) || answer.verification_required !== true) {
    return parseAuthResponse(
      answer,
      'Registration returned an unexpected response. Please try again.',
    )
  }
  const challenge_token = textOf(answer.challenge_token)
  // A token of mere spaces counts as missing, but a usable one is handed on untrimmed.
  if (!challenge_token?.trim()) {
    throw new InvalidAnswerError(
      'Registration verification could not be started. Please try again.',
    )
  }
  return { verification_required: true, challenge_token }
}
