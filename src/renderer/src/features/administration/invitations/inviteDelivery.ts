import { createAdminApi } from '@renderer/services/loomwell/admin/adminApi'
import type { EmailProvider } from '@renderer/services/loomwell/admin/adminRecords'
import { isNotOffered, type LoomwellTransport } from '@renderer/services/loomwell/transport'

interface InviteDelivery {
  /** Null where the deployment sends no e-mail. */
  setup: EmailProvider | null
  /** Older deployments refuse the key of an invitation. They are those that cannot switch e-mail off. */
  takesKeys: boolean
}

/** How a deployment sends its invitations. */
export async function readInviteDelivery(transport: LoomwellTransport): Promise<InviteDelivery> {
  try {
    const setup = await createAdminApi(transport).getEmailProvider()
    return { setup, takesKeys: 'enabled' in setup }
  } catch (failure) {
    if (!isNotOffered(failure)) throw failure
    return { setup: null, takesKeys: false }
  }
}
