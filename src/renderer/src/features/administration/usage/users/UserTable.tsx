/*
 * Renders a searchable, sortable grid of users, whose search text, sorting and page live in the
 * view that the caller passes in. Typing, a press on a header, a page turn or a press on a row
 * calls back into that view, and the resulting rows come in again through listed. One row at a
 * time is the tab stop, and a key handler on the table body moves the focus between rows from
 * there.
 */
import { counted } from '@shared/text/counted'
import { ArrowDown, ArrowUp, ChevronLeft, ChevronRight } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { itemReachedBy } from '@renderer/kit/controls/rovingFocus'
import { SearchField } from '@renderer/kit/controls/SearchField'
import type { UserListView } from '../report/useUsageView'
import type { Sorting, UserPage } from './userList'
import './usageTable.css'

export interface UserColumn<User, Field> {
  /**
   * It is also the React key of the header and of the column's cells, so two columns must not
   * share one.
   */
  label: string
  /** Absent where users cannot be sorted by it. */
  sortBy?: Field
  valueOf(user: User): string
}

interface UserTableProps<User, Field extends string> {
  view: UserListView<Field>
  listed: UserPage<User>
  caption: string
  /** The first one names the user. */
  columns: readonly UserColumn<User, Field>[]
  /**
   * Has to be unique among the users: it is the React key of the row, what a press hands to
   * view.open, and what is compared with selectedKey.
   */
  keyOf(user: User): string
  selectedKey: string | undefined
  /** Why somebody is no active user; null for those who are. */
  badgeOf(user: User): string | null
}

/** Who used how much, ten at a time. A row leads to the history of its user. */
export function UserTable<User, Field extends string>(props: UserTableProps<User, Field>) {
  const { view, listed, caption, columns, keyOf, selectedKey, badgeOf } = props
  const { search, sorting } = view
  const { users } = listed
  // The selected user may be on another page or filtered out by the search. The first row takes
  // over then, since otherwise all rows would have a tabIndex of -1 and Tab could not reach the
  // grid.
  const tabStop = users.find((user) => keyOf(user) === selectedKey) ?? users[0]

  function moveByKey(event: KeyboardEvent<HTMLElement>) {
    const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('tr')]
    // Counts only keys pressed on a row itself. A key pressed on something inside a cell matches
    // no row and keeps its usual effect.
    const current = rows.find((row) => row === event.target)
    if (!current) return
    const next = itemReachedBy(event, rows, current, 'vertical')
    // Moving the focus opens nothing. Enter and Space click the row, which runs its onClick,
    // because a table row has no keyboard activation of its own.
    if (next) next.focus()
    else if (event.key === 'Enter' || event.key === ' ') current.click()
    else return
    // Only keys that were handled get here, so that Space, for example, does not scroll the page
    // as well.
    event.preventDefault()
  }

  return (
    <section className="usage-users">
      <header>
        <h3>Usage by user</h3>
        <small>{caption}</small>
        <SearchField label="Search users" value={search} onChange={view.searchFor} />
      </header>
      <div className="usage-table-frame">
        <table className="usage-table" role="grid" aria-label="Usage by user">
          <thead>
            <tr>
              {columns.map(({ label, sortBy }) =>
                sortBy ? (
                  <SortHeader
                    key={label}
                    label={label}
                    direction={sortBy === sorting.field ? directionOf(sorting) : 'none'}
                    onSort={() => view.sortBy(sortBy)}
                  />
                ) : (
                  <th key={label} scope="col">
                    {label}
                  </th>
                ),
              )}
            </tr>
          </thead>
          <tbody onKeyDown={moveByKey}>
            {users.map((user) => (
              <tr
                key={keyOf(user)}
                tabIndex={user === tabStop ? 0 : -1}
                aria-selected={keyOf(user) === selectedKey}
                onClick={() => view.open(keyOf(user))}
              >
                {columns.map(({ label, valueOf }, index) => (
                  <td key={label}>
                    {valueOf(user)}
                    {index === 0 && badgeOf(user) && (
                      <>
                        {' '}
                        <span className="settings-tag">{badgeOf(user)}</span>
                      </>
                    )}
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      {listed.found > 0 ? (
        <PageTurner {...listed} onTurn={view.goTo} />
      ) : (
        <p className="settings-empty" role="status">
          {listed.total > 0
            ? `No users match “${search.trim()}”.`
            : 'No user attribution is available for this period.'}
        </p>
      )}
    </section>
  )
}

/**
 * These are values that aria-sort accepts, and SortHeader also speaks them in the name of its
 * button, so they cannot be reworded freely.
 */
type Direction = 'ascending' | 'descending' | 'none'
const directionOf = ({ isDescending }: Sorting<unknown>) =>
  isDescending ? 'descending' : 'ascending'

interface SortHeaderProps {
  label: string
  /**
   * It is 'none' for a column that can be sorted by but is not the current one; no arrow is drawn
   * then.
   */
  direction: Direction
  onSort(): void
}

function SortHeader({ label, direction, onSort }: SortHeaderProps) {
  const name = `Sort by ${label}`
  return (
    <th scope="col" aria-sort={direction}>
      <button
        type="button"
        aria-label={direction === 'none' ? name : `${name}, ${direction}`}
        onClick={onSort}
      >
        {label}
        {direction === 'descending' && <ArrowDown />}
        {direction === 'ascending' && <ArrowUp />}
      </button>
    </th>
  )
}

interface PageTurnerProps {
  found: number
  /**
   * Counted from 1, and the page shown rather than the one asked for. With 12 matches and page 5
   * wanted, pageOfUsers gives page 2 of 2, so Next is disabled and Previous leads to page 1.
   */
  page: number
  pages: number
  onTurn(page: number): void
}

const PageTurner = ({ found, page, pages, onTurn }: PageTurnerProps) => (
  <footer>
    <span>{counted(found, 'user')}</span>
    <IconButton
      variant="borderless"
      size="sm"
      aria-label="Previous user page"
      disabled={page === 1 && 'This is the first page.'}
      onClick={() => onTurn(page - 1)}
    >
      <ChevronLeft />
    </IconButton>
    <span>
      Page {page} of {pages}
    </span>
    <IconButton
      variant="borderless"
      size="sm"
      aria-label="Next user page"
      disabled={page === pages && 'This is the last page.'}
      onClick={() => onTurn(page + 1)}
    >
      <ChevronRight />
    </IconButton>
  </footer>
)
