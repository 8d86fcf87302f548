import { having, oneOf, text, type Checked } from '@shared/json/checks'
import { admit } from '../invalidAnswer'
import { requestOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'

const isGoogleFile = having({ kind: oneOf(['spreadsheet', 'document', 'file']), title: text })

/** A file of any kind that is kept at Google Drive is called "file" until its kind is known. */
export type GoogleFile = Checked<typeof isGoogleFile>

/** What a file at Google is called, for whoever has connected an account that may see it. */
export const readGoogleFileTitle = async (
  transport: LoomwellTransport,
  fileId: string,
  signal: AbortSignal,
): Promise<GoogleFile> =>
  admit(
    await requestOf(transport)(
      'GET /integrations/google/files/{fileId}/title',
      { fileId },
      undefined,
      { cache: 'no-store', signal },
    ),
    isGoogleFile,
  )
