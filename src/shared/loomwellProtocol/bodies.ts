/*
 * Turns named camelCase arguments into the snake_case bodies of sign-in, registration, profile,
 * password and image link requests. Most values pass through unchecked, so a wrong type reaches
 * the deployment as it is. What differs between the builders is how they treat a missing value:
 * with `?? null` the member is sent as an explicit null, without it the member disappears from the
 * JSON.
 */
import { optionalNonEmptyString, type Args } from './args'

// Each builder returns the body of one request. A member that is undefined is left out of the JSON.

export const authLoginBody = ({ email, password }: Args<'email' | 'password'>) => ({
  email,
  password,
})

/**
 * A missing name is sent as `full_name: null`, while a missing invite key is not sent at all. An
 * empty name stays an empty text, because `??` replaces only null and undefined.
 */
export const authRegisterBody = (args: Args<'email' | 'inviteKey' | 'password' | 'fullName'>) => ({
  email: args.email,
  invite_key: args.inviteKey,
  password: args.password,
  full_name: args.fullName ?? null,
})

export const authRegisterVerifyBody = (args: Args<'challengeToken' | 'code'>) => ({
  challenge_token: args.challengeToken,
  code: args.code,
})

export const authRegisterResendBody = ({ challengeToken }: Args<'challengeToken'>) => ({
  challenge_token: challengeToken,
})

export const authRegisterRecoverBody = (
  args: Args<'email' | 'code' | 'password' | 'fullName' | 'inviteKey'>,
) => ({
  email: args.email,
  code: args.code,
  password: args.password,
  full_name: args.fullName ?? null,
  invite_key: args.inviteKey,
})

/**
 * Serves both the refresh and the logout command, so a change to its shape affects the two.
 */
export const authRefreshBody = ({ refreshToken }: Args<'refreshToken'>) => ({
  refresh_token: refreshToken,
})

/**
 * Both members are always sent: a call with only `fullName: 'Ann'` also carries `timezone: null`.
 * A caller that changes one of them has to pass the other along.
 */
export const authProfilePatchBody = ({ fullName, timezone }: Args<'fullName' | 'timezone'>) => ({
  full_name: fullName ?? null,
  timezone: timezone ?? null,
})

/**
 * Only the boolean true switches suggestions on; 1, 'true' or a missing argument all send false.
 * It goes to the same path as the profile body, but apart from it, so that no null name or time
 * zone is sent along.
 */
export const authChatSuggestionsBody = ({ enabled }: Args<'enabled'>) => ({
  chat_suggestions_enabled: enabled === true,
})

export const authPasswordBody = (args: Args<'currentPassword' | 'newPassword'>) => ({
  current_password: args.currentPassword,
  new_password: args.newPassword,
})

export const passwordResetRequestBody = ({ email }: Args<'email'>) => ({ email })

export const passwordResetConfirmBody = ({
  token,
  newPassword,
}: Args<'token' | 'newPassword'>) => ({
  token,
  new_password: newPassword,
})

/**
 * A blank invite key is left out rather than sent empty. One that is not blank keeps the spaces
 * around it, since the check trims only for the test.
 */
export const googleLoginUrlBody = ({ inviteKey }: Args<'inviteKey'>) => ({
  intent: 'login',
  completion: 'browser_poll',
  invite_key: optionalNonEmptyString(inviteKey),
})

export const googlePollBody = ({ claimId, pollSecret }: Args<'claimId' | 'pollSecret'>) => ({
  claim_id: claimId,
  poll_secret: pollSecret,
})

/**
 * The command for image links turns a blank key into undefined first, so a blank key arrives here
 * as missing and is sent as null.
 */
export const imageUrlAttachmentBody = ({
  url,
  idempotencyKey,
}: Args<'url' | 'idempotencyKey'>) => ({
  url,
  idempotency_key: idempotencyKey ?? null,
})
