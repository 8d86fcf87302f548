import { type KeyboardEvent, type RefObject, useMemo, useState } from 'react'
import { uniqueId } from '@shared/ids/uniqueId'
import { isTrashPath } from '@shared/knowledge/pathRoots'
import { parentPathFor } from '@shared/knowledge/treePaths'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { SearchField } from '@renderer/kit/controls/SearchField'
import { Spinner } from '@renderer/kit/controls/Spinner'
import type { Classification } from '@renderer/services/loomwell/classification'
import {
  createKnowledgeClient,
  type RelocatedItem,
} from '@renderer/services/loomwell/knowledge/knowledgeClient'
import { refusalMessage } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import type { FolderListings } from '../tree/treeState'
import type { TreeTarget } from '../tree/treeTarget'
import { DESTINATION, DestinationList } from './DestinationList'
import {
  buildDestinationTree,
  type DestinationSpace,
  filterDestinationTree,
  isPossibleDestination,
  rootKeyOf,
} from './destinations'
import './MoveToFolderModal.css'
import { PreflightNotice } from './PreflightNotice'
import { useDestinations } from './useDestinations'
import { usePreflight } from './usePreflight'

export interface RelocationResult extends RelocatedItem {
  /** What was done: what should have gone to another Space is copied there. */
  mode: 'move' | 'copy'
}

interface MoveToFolderModalProps {
  connection: Connection
  target: TreeTarget
  intent: 'move' | 'copy'
  spaces: readonly DestinationSpace[]
  /** What the tree knows of folders already. */
  listings: FolderListings
  returnFocusRef: RefObject<HTMLElement | null>
  /** Called also when the dialog was closed meanwhile. */
  onComplete(result: RelocationResult): void
  onClose(): void
}

/** Takes a folder, document or file to another folder. */
export function MoveToFolderModal({
  connection,
  target,
  intent,
  spaces,
  listings,
  returnFocusRef,
  onComplete,
  onClose,
}: MoveToFolderModalProps) {
  const { path: sourcePath, name } = target
  const ownKey = rootKeyOf(sourcePath)
  const parentPath = parentPathFor(sourcePath)
  const isTrashed = isTrashPath(sourcePath)

  const { entries, isIndexing, truncated } = useDestinations(connection, spaces, listings)
  const [query, setQuery] = useState('')
  const isFiltering = query.trim() !== ''
  const [selectedPath, setSelectedPath] = useState<string | null>(null)
  const canChoose = (path: string) => path !== parentPath
  const shown = useMemo(
    () => entries.filter(({ path }) => isPossibleDestination(path, sourcePath)),
    [entries, sourcePath],
  )
  const folders = useMemo(() => {
    const keys = spaces.map(({ key }) => key)
    const tree = buildDestinationTree(shown, keys, ownKey)
    return filterDestinationTree(tree, query, (path) => path !== parentPath)
  }, [shown, spaces, ownKey, query, parentPath])
  const hasChoice = shown.some(({ path }) => canChoose(path))

  const isElsewhere = (path: string) => rootKeyOf(path) !== ownKey
  const isCrossSpace = selectedPath !== null && isElsewhere(selectedPath)
  const isBlocked = isCrossSpace && isTrashed
  const mode = intent === 'copy' || isCrossSpace ? 'copy' : 'move'
  const labelOf = (key: string) => spaces.find((space) => space.key === key)?.label ?? key

  const preflight = usePreflight(connection, sourcePath)
  const isReady = typeof preflight === 'object' && !('failure' in preflight)
  const hasUnclassified = isReady && preflight.unclassifiedCount > 0
  const isLabelRequired = hasUnclassified && !(mode === 'move' && isTrashed)
  const [label, setLabel] = useState<Classification | null>(null)

  const [error, setError] = useState('')
  const [isConfirming, setIsConfirming] = useState(false)
  const canConfirm =
    selectedPath !== null && !isBlocked && isReady && (!isLabelRequired || label !== null)

  function tagsOf(path: string): string[] {
    return [
      ...(path === ownKey ? ['current space'] : []),
      ...(path === parentPath ? ['already here'] : []),
      ...(intent === 'move' && isElsewhere(path) ? [isTrashed ? 'unavailable' : 'copy'] : []),
    ]
  }

  async function confirm() {
    if (!canConfirm || isConfirming) return
    setError('')
    setIsConfirming(true)
    const client = createKnowledgeClient(connection.transport)
    const relocate = mode === 'copy' ? client.copyPath : client.movePath
    try {
      const result = await relocate(sourcePath, selectedPath, {
        classification: (hasUnclassified && label) || undefined,
        classificationManifestHash: preflight.manifestHash ?? undefined,
        operationId: hasUnclassified ? uniqueId() : undefined,
      })
      onComplete({ ...result, mode })
    } catch (failure) {
      setError(refusalMessage(failure))
    }
    setIsConfirming(false)
  }

  function enterList(event: KeyboardEvent<HTMLElement>) {
    const [first] = event.currentTarget.parentElement?.getElementsByClassName(DESTINATION) ?? []
    if (event.key !== 'ArrowDown' || !(first instanceof HTMLElement)) return
    event.preventDefault()
    first.focus()
  }

  const verb = intent === 'copy' ? 'Copy' : 'Move'
  return (
    <AppModal
      ariaLabel={`${verb} ${name}`}
      title={`${verb} “${name}”`}
      className="move-dialog"
      closeOnBackdrop
      returnFocusRef={returnFocusRef}
      onClose={onClose}
    >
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
          isFiltering={isFiltering}
          selectedPath={selectedPath}
          canChoose={canChoose}
          tagsOf={tagsOf}
          onSelect={setSelectedPath}
        />
      ) : (
        !isIndexing && (
          <p className="move-empty" role="status">
            {hasChoice ? 'No matching folders.' : 'No other folders available.'}
          </p>
        )
      )}
      {intent === 'move' && isCrossSpace && (
        <p className="move-notice" role="status">
          {crossSpaceNotice(labelOf(rootKeyOf(selectedPath)), labelOf(ownKey), name, isTrashed)}
        </p>
      )}
      <PreflightNotice
        preflight={preflight}
        isLabelRequired={isLabelRequired}
        label={label}
        onLabel={setLabel}
      />
      {error && <FormMessage role="alert">{error}</FormMessage>}
      <footer className="app-modal-actions">
        <Button onClick={onClose}>Cancel</Button>
        <Button
          variant="primary"
          disabled={!canConfirm}
          loading={isConfirming}
          onClick={() => void confirm()}
        >
          {mode === 'copy' ? 'Copy here' : 'Move here'}
        </Button>
      </footer>
    </AppModal>
  )
}

const crossSpaceNotice = (there: string, here: string, name: string, isTrashed: boolean): string =>
  `${there} is a different space from ${here}. ` +
  (isTrashed
    ? `A trashed item can’t be copied out to another space — pick a destination inside ${here}, or move it back out of trash first.`
    : `Moving would take “${name}” out of ${here} entirely, so it will be copied instead — the original stays put.`)
