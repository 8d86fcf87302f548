/*
 * Sends changes that signed-in people make to their own account. Changes to the profile or to chat
 * suggestions resolve with the user record read from the answer, so callers can replace the one
 * they hold, while a new password resolves with nothing.
 */
import type { CurrentUser } from '../../session/authRecords'
import { parseCurrentUser } from '../../session/parseCurrentUser'
import { InvalidAnswerError } from '../invalidAnswer'
import { askOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'

/** What signed-in people change about their own account. Takes the transport of their session. */
export interface ProfileClient {
  /** What is left out is cleared. */
  authUpdateCurrentUser(profile: { fullName?: string; timezone?: string }): Promise<CurrentUser>
  authSetChatSuggestionsEnabled(enabled: boolean): Promise<CurrentUser>
  authChangePassword(currentPassword: string, newPassword: string): Promise<void>
}

export function createProfileClient(transport: LoomwellTransport): ProfileClient {
  const ask = askOf(transport)
  return {
    authUpdateCurrentUser: async (profile) =>
      admitUser(await ask('loomwell_auth_update_current_user', { ...profile })),
    authSetChatSuggestionsEnabled: async (enabled) =>
      admitUser(await ask('loomwell_auth_set_chat_suggestions_enabled', { enabled })),
    async authChangePassword(currentPassword, newPassword) {
      await ask('loomwell_auth_change_password', { currentPassword, newPassword })
    },
  }
}

/**
 * Throws although the request itself went through, so a caller that sees this error can't conclude
 * that the change was not made.
 */
function admitUser(answer: unknown): CurrentUser {
  const user = parseCurrentUser(answer)
  if (!user) throw new InvalidAnswerError('The deployment sent no user record.')
  return user
}
