import { textFinder } from '@renderer/kit/lib/plainLetters'
const PAGE = 10

export interface Sorting<Field> {
  field: Field
  isDescending: boolean
}

interface NamedUser {
  user: { label: string }
}

export interface UserPage<User> {
  total: number
  /** Those whom the search has found, on all pages. */
  found: number
  page: number
  pages: number
  users: readonly User[]
}

/** The users on one page of those whom a search finds; the last page where there are fewer. */
export function pageOfUsers<User extends NamedUser>(
  sorted: readonly User[],
  { search, page: wanted }: { search: string; page: number },
): UserPage<User> {
  const isWanted = textFinder(search)
  const found = sorted.filter(({ user }) => isWanted(user.label))
  const pages = Math.max(1, Math.ceil(found.length / PAGE))
  const page = Math.min(wanted, pages)
  return {
    total: sorted.length,
    found: found.length,
    page,
    pages,
    users: found.slice((page - 1) * PAGE, page * PAGE),
  }
}

/** "30%" of all that was used. */
export const shareOf = (part: number, total: number) =>
  `${total === 0 ? 0 : Math.round((part / total) * 100)}%`
