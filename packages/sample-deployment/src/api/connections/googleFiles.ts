import { notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

/** What the team keeps at Google, by the ids in the links of its agents. */
const files: Record<string, { kind: 'spreadsheet' | 'document' | 'file'; title: string }> = {
  'northlight-budget': { kind: 'spreadsheet', title: 'Launch budget' },
  'northlight-2025': { kind: 'spreadsheet', title: 'Sales of last year' },
  'northlight-letter': { kind: 'document', title: 'Letter to resellers' },
  'northlight-photos': { kind: 'file', title: 'Photos of the box' },
}

/** The titles of linked files, for whoever has connected an account. */
export function googleFileRoutes({ signedIn }: Routes, { data }: World) {
  signedIn.get('/integrations/google/files/:fileId/title', {}, ({ param, user }) => {
    const isConnected = data.connections.some(
      ({ provider, user_id }) => provider === 'google' && user_id === user.id,
    )
    const file = files[param('fileId')]
    if (!isConnected || !file) throw notFound('No such file')
    return file
  })
}
