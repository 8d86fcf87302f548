/*
 * Offers the administration of people, invitations and the e-mail provider as plain async calls.
 * Each passes a route, the values for its placeholders and a body to the one request function
 * bound to the transport. Answers that carry records are checked against adminRecords before a
 * caller sees them, so a resolved call yields the checked shape. Deleting an account and setting a
 * password hand on their answer unchecked.
 */
import { uniqueId } from '@shared/ids/uniqueId'
import { optionalNonEmptyString } from '@shared/loomwellProtocol'
import { admit, admitRows } from '../invalidAnswer'
import { requestOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'
import {
  isAdminInvite,
  isAdminUser,
  isEmailProvider,
  type EmailProviderSetup,
  type WorkspaceRole,
} from './adminRecords'

interface InviteOptions {
  /** Some older deployments refuse requests with a key. */
  includeIdempotencyKey?: boolean
  /**
   * Has no effect when includeIdempotencyKey is false. To repeat an invitation without making a
   * second one, pass the key of the first attempt, since a call without one makes a new key.
   */
  idempotencyKey?: string
}

/** People of a deployment, their invitations, and who sends those. */
export function createAdminApi(transport: LoomwellTransport) {
  const request = requestOf(transport)

  return {
    listUsers: async () => admitRows(await request('GET /admin/users'), isAdminUser),
    updateUserRole: async (userId: string, role: WorkspaceRole) =>
      admit(await request('PATCH /admin/users/{userId}/role', { userId }, { role }), isAdminUser),
    deactivateUser: async (userId: string) =>
      admit(await request('POST /admin/users/{userId}/deactivate', { userId }), isAdminUser),
    // The answer is not checked, so callers should rely only on whether the promise resolves.
    deleteUser: (userId: string) => request('DELETE /admin/users/{userId}', { userId }),
    // The parameter is named after the body member it becomes by shorthand, so renaming it would
    // change the request.
    setAdminPassword: (userId: string, new_password: string) =>
      request('POST /admin/users/{userId}/password', { userId }, { new_password }),

    listInvites: async () => admitRows(await request('GET /admin/invites'), isAdminInvite),
    /** The same key invites once, however often it is sent. */
    createInvite: async (
      email: string,
      send_email = false,
      { includeIdempotencyKey = true, idempotencyKey = uniqueId() }: InviteOptions = {},
    ) =>
      admit(
        await request(
          'POST /admin/invites',
          {},
          { email, send_email },
          { headers: includeIdempotencyKey ? { 'Idempotency-Key': idempotencyKey } : {} },
        ),
        isAdminInvite,
      ),
    // Answers the invitation with its new status, such as "revoked", so a list can replace the row
    // in place.
    revokeInvite: async (inviteId: string) =>
      admit(await request('POST /admin/invites/{inviteId}/revoke', { inviteId }), isAdminInvite),
    /** An e-mail whose fate is unknown goes out again only when the risk is accepted. */
    retryInviteEmail: async (inviteId: string, acknowledge_duplicate_risk = false) =>
      admit(
        await request(
          'POST /admin/invites/{inviteId}/email',
          { inviteId },
          { acknowledge_duplicate_risk },
        ),
        isAdminInvite,
      ),

    getEmailProvider: async () => admit(await request('GET /admin/email-setup'), isEmailProvider),
    // Maps the form's names to those of the deployment. An apiKey of blanks leaves the stored key
    // alone, while one such as " new " is sent with its spaces.
    saveEmailProvider: async ({ provider, senderName, fromAddress, apiKey }: EmailProviderSetup) =>
      admit(
        await request(
          'PUT /admin/email-setup',
          {},
          {
            provider,
            sender_name: senderName,
            from_address: fromAddress,
            api_key: optionalNonEmptyString(apiKey),
          },
        ),
        isEmailProvider,
      ),
    /** Sends a test e-mail to the person who asks. */
    verifyEmailProvider: async () =>
      admit(await request('POST /admin/email-setup/verify'), isEmailProvider),
    // Sends the switch alone, so sender and key need not be known here. The empty object stands
    // for a route without placeholders.
    setEmailProviderEnabled: async (enabled: boolean) =>
      admit(await request('PATCH /admin/email-setup', {}, { enabled }), isEmailProvider),
  }
}
