/*
 * Lets a person look for and choose the folder that an item is moved or copied to. The folders
 * from useDestinations lose those that can't take the item, are built into a tree, and are then
 * narrowed by the typed query before DestinationList draws them. The query lives here, while the
 * chosen path is held by the caller. A move into another space is announced below the list,
 * because it ends as a copy or, for a trashed item, isn't possible.
 */
import { type KeyboardEvent, useMemo, useState } from 'react'
import { isTrashPath } from '@shared/knowledge/pathRoots'
import { parentPathFor } from '@shared/knowledge/treePaths'
import { SearchField } from '@renderer/kit/controls/SearchField'
import { Spinner } from '@renderer/kit/controls/Spinner'
import type { Connection } from '@renderer/services/session/connection'
import type { FolderListings } from '../tree/treeState'
import type { TreeTarget } from '../tree/treeTarget'
import { DESTINATION, DestinationList } from './DestinationList'
import {
  buildDestinationTree,
  type DestinationSpace,
  filterDestinationTree,
  isInOtherSpace,
  isPossibleDestination,
  rootKeyOf,
} from './destinations'
import { useDestinations } from './useDestinations'

export interface DestinationPickerProps {
  connection: Connection
  target: TreeTarget
  intent: 'move' | 'copy'
  spaces: readonly DestinationSpace[]
  /** What the tree knows of folders already. */
  listings: FolderListings
  selectedPath: string | null
  onSelect(path: string): void
}

/** The folder that takes an item, out of all that a person can reach. */
export function DestinationPicker({
  connection,
  target: { path: sourcePath, name },
  intent,
  spaces,
  listings,
  selectedPath,
  onSelect,
}: DestinationPickerProps) {
  const ownKey = rootKeyOf(sourcePath)
  const parentPath = parentPathFor(sourcePath)
  const isTrashed = isTrashPath(sourcePath)

  const { entries, isIndexing, truncated } = useDestinations(connection, spaces, listings)
  const [query, setQuery] = useState('')
  // The folder that holds the item already stays visible, so that the way to its other subfolders
  // isn't lost, but it can't be chosen.
  const canChoose = (path: string) => path !== parentPath
  // For the source "sales/Plans" this drops "sales/Plans" and "sales/Plans/Old" but keeps "sales".
  const shown = useMemo(
    () => entries.filter(({ path }) => isPossibleDestination(path, sourcePath)),
    [entries, sourcePath],
  )
  const folders = useMemo(() => {
    const keys = spaces.map(({ key }) => key)
    const tree = buildDestinationTree(shown, keys, ownKey)
    // canChoose is a new function on every render and would rebuild the tree each time as a
    // dependency, so the same rule is stated here through parentPath, which is stable. The two
    // have to agree.
    return filterDestinationTree(tree, query, (path) => path !== parentPath)
  }, [shown, spaces, ownKey, query, parentPath])
  // Judged before the query is applied, which tells a filter without matches from a person who has
  // no other folder at all.
  const hasChoice = shown.some(({ path }) => canChoose(path))

  function tagsOf(path: string): string[] {
    // Moving "sales/Plans" marks every folder under "~" as leaving; copying marks none, as a copy
    // leaves the original in place anyway.
    const isLeaving = intent === 'move' && isInOtherSpace(path, sourcePath)
    return [
      ...(path === ownKey ? ['current space'] : []),
      ...(path === parentPath ? ['already here'] : []),
      ...(isLeaving ? [isTrashed ? 'unavailable' : 'copy'] : []),
    ]
  }

  function enterList(event: KeyboardEvent<HTMLElement>) {
    // The picker renders a fragment without an element of its own, so the list is searched for in
    // whatever element the caller puts around it. The filter row and the list must stay siblings
    // there.
    const picker = event.currentTarget.parentElement
    // Above what was looked for stand the folders that hold it.
    const first =
      picker?.querySelector<HTMLElement>(`.destination-row--match > .${DESTINATION}`) ??
      picker?.querySelector<HTMLElement>(`.${DESTINATION}`)
    // All other keys remain with the search field, and so does the down arrow while no folder is
    // listed.
    if (event.key !== 'ArrowDown' || !first) return
    event.preventDefault()
    first.focus()
  }

  const labelOf = (path: string) => {
    const root = rootKeyOf(path)
    // A path whose first segment belongs to none of the spaces is called by that segment.
    return spaces.find(({ key }) => key === root)?.label ?? root
  }
  return (
    <>
      <div className="move-filter" onKeyDown={enterList}>
        <SearchField
          label="Filter folders"
          placeholder="Filter folders…"
          autoFocus
          value={query}
          onChange={setQuery}
        />
        {isIndexing && <Spinner />}
      </div>
      {truncated && (
        <p className="move-notice">
          This workspace has more folders than fit here — the list below is partial. Use the filter
          to narrow results.
        </p>
      )}
      {hasChoice && folders.nodes.length > 0 ? (
        <DestinationList
          {...folders}
          isFiltering={query.trim() !== ''}
          selectedPath={selectedPath}
          canChoose={canChoose}
          tagsOf={tagsOf}
          onSelect={onSelect}
        />
      ) : (
        !isIndexing && (
          <p className="move-empty" role="status">
            {hasChoice ? 'No matching folders.' : 'No other folders available.'}
          </p>
        )
      )}
      {intent === 'move' && selectedPath !== null && isInOtherSpace(selectedPath, sourcePath) && (
        <p className="move-notice" role="status">
          {otherSpaceNotice(labelOf(selectedPath), labelOf(sourcePath), name, isTrashed)}
        </p>
      )}
    </>
  )
}

const otherSpaceNotice = (there: string, here: string, name: string, isTrashed: boolean): string =>
  `${there} is a different space from ${here}. ` +
  (isTrashed
    ? `A trashed item can’t be copied out to another space — pick a destination inside ${here}, or move it back out of trash first.`
    : `Moving would take “${name}” out of ${here} entirely, so it will be copied instead — the original stays put.`)
