/*
 * Reads the email provider and reduces it to a capability for those who may manage email. Failures
 * that themselves say something about the capability become a result; the others surface as the
 * resource's error.
 */
import { createAdminApi } from '@renderer/services/loomwell/admin/adminApi'
import {
  type EmailProviderCapability,
  emailProviderCapabilityFromError,
  emailProviderCapabilityFromSetup,
} from '@renderer/services/loomwell/admin/emailProviderCapability'
import { useResource } from '@renderer/services/reading/useResource'
import { useKnownAccess } from '../knownAccess'
import { useClient } from '../useClient'

/** How invitations are sent: null to those who may not know, and while nobody does. */
export function useEmailProvider() {
  const { rights } = useKnownAccess()
  const api = useClient(createAdminApi)
  // Returned beside the resource, so a caller can tell missing rights from an answer that is still
  // awaited.
  const mayKnow = rights.isByRole || rights.has('manage_email')

  async function read(): Promise<EmailProviderCapability> {
    try {
      return emailProviderCapabilityFromSetup(await api.getEmailProvider())
    } catch (failure) {
      const capability = emailProviderCapabilityFromError(failure)
      // Rethrown so that it stays an error of the resource instead of passing for an answer.
      if (capability.kind === 'unavailable') throw failure
      return capability
    }
  }
  return { mayKnow, ...useResource(mayKnow ? read : null) }
}
