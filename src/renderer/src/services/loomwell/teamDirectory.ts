import { filledText, having, nullable, text, type Checked } from '@shared/json/checks'
import { formQuery } from '@shared/loomwellProtocol'
import { admitRows } from './invalidAnswer'
import type { LoomwellTransport } from './transport'

const isDirectoryUser = having({ id: filledText, email: text }, { full_name: nullable(text) })
/** Somebody of the deployment whom people can name. */
export type DirectoryUser = Checked<typeof isDirectoryUser>

interface DirectorySearch {
  /** Part of a name or e-mail address; without it the first ones of all. */
  query?: string
  limit?: number
  signal?: AbortSignal
}

export async function listDirectoryUsers(
  { fetchLoomwellJson }: Pick<LoomwellTransport, 'fetchLoomwellJson'>,
  { query = '', limit = 50, signal }: DirectorySearch = {},
): Promise<DirectoryUser[]> {
  const search = formQuery({ limit, query: query.trim() || undefined })
  return admitRows(
    await fetchLoomwellJson(`/users/directory${search}`, { signal }),
    isDirectoryUser,
  )
}
