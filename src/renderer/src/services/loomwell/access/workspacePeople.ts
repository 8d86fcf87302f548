import { createAdminApi } from '../admin/adminApi'
import { isNotOffered, type LoomwellTransport } from '../transport'
import { createAccessApi } from './accessApi'

/** Somebody whom others can let into a Space or document. */
export interface WorkspacePerson {
  id: string
  email: string
  full_name?: string | null
}

export interface PeoplePage {
  people: readonly WorkspacePerson[]
  /** The deployment searches itself; else these are all whom the signed-in person may see. */
  isSearched: boolean
  nextOffset: number | null
}

interface PeopleSearch {
  query: string
  offset?: number
  /** May see the list of all accounts, where there is no other. */
  isAdministrator: boolean
}

async function hasDirectory({
  getProfile,
}: Pick<ReturnType<typeof createAccessApi>, 'getProfile'>) {
  try {
    return (await getProfile()).phase === 'active'
  } catch (failure) {
    if (isNotOffered(failure)) return false
    throw failure
  }
}

/** People of the workspace: from the access directory, or from the list of accounts where there is none. */
export async function findWorkspacePeople(
  transport: LoomwellTransport,
  { query, offset = 0, isAdministrator }: PeopleSearch,
): Promise<PeoplePage> {
  const access = createAccessApi(transport)
  if (await hasDirectory(access)) {
    const page = await access.listPeople({ q: query.trim(), limit: 50, offset })
    return {
      people: page.items,
      isSearched: true,
      nextOffset: page.has_more ? (page.next_offset ?? null) : null,
    }
  }
  const users = isAdministrator ? await createAdminApi(transport).listUsers() : []
  return {
    people: users.filter(({ is_active }) => is_active),
    isSearched: false,
    nextOffset: null,
  }
}
