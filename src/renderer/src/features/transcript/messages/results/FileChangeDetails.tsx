/*
 * Shows what a turn changed: new folders as plain activity rows, everything else grouped into a
 * card of entries. The card folds its list and keeps the restore state of each entry under the
 * entry's key. An entry is drawn either as a deleted file that may be restored or as a button that
 * opens the document. The caller's handlers are passed down unchanged; without onOpen the button
 * is disabled, and without onRestore there is none to restore.
 */
import { counted } from '@shared/text/counted'
import { ChevronDown, ChevronUp, FileText, Trash2 } from 'lucide-react'
import { type MouseEvent, type ReactNode, useId, useState } from 'react'
import { formatLoomwellPathForDisplay } from '@shared/knowledge/pathRoots'
import { Button } from '@renderer/kit/controls/Button'
import { pressable } from '@renderer/kit/controls/pressable'
import type { FileChange } from '../../activities/fileChange'
import { changeTitle } from '../../activities/toolCopy/fileChangeCopy'
import { RestoreUnavailableError } from '../../restoreUnavailableError'
import { ActivityList } from '../../workViews/ActivityList'
import './FileChangeDetails.css'
import { type FileChangeGroup, fileChangeActionLabel, groupFileChanges } from './groupFileChanges'
import { SavedEdits } from './SavedEdits'

const SHOWN_ENTRIES = 3

interface EntryActions {
  /** With Ctrl or Cmd held, the click asks for a window of its own. */
  onOpen?: (change: FileChange, event: MouseEvent) => void
  onPrefetch?: (change: FileChange) => void
  /** Takes a deleted file out of the trash, and reports its own failures. */
  onRestore?: (change: FileChange) => Promise<unknown>
}

interface FileChangeDetailsProps extends EntryActions {
  changes: readonly FileChange[]
}

/** What a turn changed in the team's documents, an entry for each of them. */
export function FileChangeDetails({ changes, ...actions }: FileChangeDetailsProps) {
  // New folders are kept out of the card and so out of its count of files. A folder with another
  // action, such as 'deleted', still becomes an entry there.
  const isNewFolder = ({ type, action }: FileChange) => type === 'folder' && action === 'created'
  const entries = groupFileChanges(changes.filter((change) => !isNewFolder(change)))
  return (
    <>
      <ActivityList
        variant="live"
        rows={changes.filter(isNewFolder).map(({ filename }) => ({
          iconKey: 'write',
          prefix: 'Created Folder',
          label: filename,
        }))}
      />
      {entries.length > 0 && <FileChangeCard entries={entries} {...actions} />}
    </>
  )
}

function FileChangeCard({ entries, ...actions }: EntryActions & { entries: FileChangeGroup[] }) {
  const id = useId()
  const [showsAll, setShowsAll] = useState(false)
  // A key that is absent means idle. Each update copies the latest map, so two restores that end
  // close together both keep their result.
  const [restores, setRestores] = useState<ReadonlyMap<string, RestoreState>>(new Map())
  // Compares labels, not actions. Four created files share one label and give 'Created 4 files'; a
  // deletion with a creation gives two, so the heading is 'Changes made' and each entry names its
  // own action.
  const labels = new Set(entries.map(({ action }) => fileChangeActionLabel(action)))
  // Defined because the card is rendered only with at least one entry.
  const [label] = labels
  // Five entries give 2. With three or fewer it is zero or negative, and the button to unfold is
  // left out.
  const hiddenCount = entries.length - SHOWN_ENTRIES
  const HeadingIcon = entries.every(({ action }) => action === 'deleted') ? Trash2 : FileText

  return (
    <section className="file-change-card" aria-labelledby={`${id}-heading`}>
      <h3 id={`${id}-heading`} className="file-change-heading">
        <HeadingIcon aria-hidden="true" />
        {labels.size > 1 ? 'Changes made' : `${label} ${counted(entries.length, 'file')}`}
      </h3>
      <ul id={`${id}-list`}>
        {(showsAll ? entries : entries.slice(0, SHOWN_ENTRIES)).map((entry) => (
          <li key={entry.key}>
            <FileChangeEntry
              entry={entry}
              showsAction={labels.size > 1}
              restoreState={restores.get(entry.key)}
              onRestoreState={(state) =>
                setRestores((before) => new Map(before).set(entry.key, state))
              }
              {...actions}
            />
          </li>
        ))}
      </ul>
      {hiddenCount > 0 && (
        <button
          type="button"
          className="file-change-more"
          aria-expanded={showsAll}
          aria-controls={`${id}-list`}
          onClick={() => setShowsAll(!showsAll)}
        >
          {showsAll ? <ChevronUp /> : <ChevronDown />}
          {showsAll ? 'Show fewer files' : `Show ${counted(hiddenCount, 'more file')}`}
        </button>
      )}
    </section>
  )
}

type RestoreState = 'idle' | 'restoring' | 'restored' | 'unavailable'

/** Held by the card: an entry that is folded away and shown again is as it was. */
interface Restoring {
  restoreState?: RestoreState
  onRestoreState: (state: RestoreState) => void
}

interface FileChangeEntryProps extends EntryActions, Restoring {
  entry: FileChangeGroup
  /** Where the card tells of different actions. */
  showsAction: boolean
}

function FileChangeEntry({
  entry,
  showsAction,
  onRestore,
  restoreState,
  onRestoreState,
  ...opening
}: FileChangeEntryProps) {
  const title = (
    <>
      {showsAction && <span>{fileChangeActionLabel(entry.action)}</span>}
      <b>{changeTitle(entry.filename, entry.displayTitle)}</b>
    </>
  )
  // The handlers for opening stop here, so a deleted file can't be opened from its entry, not even
  // once it is restored.
  if (entry.action === 'deleted')
    return (
      <DeletedEntry {...{ entry, onRestore, restoreState, onRestoreState }}>{title}</DeletedEntry>
    )
  return (
    <>
      <OpenableEntry entry={entry} {...opening}>
        {title}
      </OpenableEntry>
      {entry.action !== 'moved' && entry.savedEdits.length > 0 && (
        <SavedEdits path={entry.path} edits={entry.savedEdits} />
      )}
    </>
  )
}

interface OpenableEntryProps extends Pick<EntryActions, 'onOpen' | 'onPrefetch'> {
  entry: FileChangeGroup
  children: ReactNode
}

function OpenableEntry({ entry, onOpen, onPrefetch, children }: OpenableEntryProps) {
  const { action, path, filename, sourcePath, destinationPath, count } = entry
  const isMove = action === 'moved'
  // A moved file is opened and prefetched at its destination. If that is unknown, the entry's own
  // path is kept.
  const target = isMove && destinationPath ? { ...entry, path: destinationPath } : entry
  // A move from 'a.md' to '~/b.md' reads 'a.md → Personal/b.md'. Without a destination the
  // filename stands in, and an undefined source drops out together with the arrow.
  const places = isMove ? [sourcePath, destinationPath || filename] : [path || filename]
  const shownPath = places
    .filter((place) => place !== undefined)
    .map(formatLoomwellPathForDisplay)
    .join(' → ')
  // Runs for the pointer and for the keyboard focus, so it may be called several times for one
  // entry.
  const prefetch = () => onPrefetch?.(target)
  return (
    <button
      type="button"
      className="file-change"
      title={shownPath}
      onClick={(event) => onOpen?.(target, event)}
      onPointerEnter={prefetch}
      onFocus={prefetch}
      {...pressable({ disabled: !onOpen && 'It can’t be opened from here.' })}
    >
      {children}
      <span className="file-change-path">{shownPath}</span>
      {count > 1 && <span>{count} changes</span>}
    </button>
  )
}

interface DeletedEntryProps extends Pick<EntryActions, 'onRestore'>, Restoring {
  entry: FileChangeGroup
  children: ReactNode
}

/**
 * Revert shows only with both a handler and a trash entry id, and it stays in place while the
 * restore runs. The two final states replace it with a word.
 */
function DeletedEntry({
  entry,
  onRestore,
  restoreState: state = 'idle',
  onRestoreState: setState,
  children,
}: DeletedEntryProps) {
  const path = formatLoomwellPathForDisplay(entry.path || entry.filename)

  async function restore() {
    // The state is set on the card, so an outcome that arrives while this entry is folded away is
    // not lost.
    setState('restoring')
    try {
      await onRestore?.(entry)
      setState('restored')
    } catch (failure) {
      // Only a RestoreUnavailableError is final. After another failure the state goes back to idle
      // and Revert can be pressed again; the message about it is left to onRestore.
      setState(failure instanceof RestoreUnavailableError ? 'unavailable' : 'idle')
    }
  }

  return (
    <div className="file-change file-change--deleted">
      {state === 'restored' ? <FileText aria-hidden="true" /> : <Trash2 aria-hidden="true" />}
      {children}
      <span className="file-change-path" title={path}>
        {path}
      </span>
      {state === 'restored' && <span>Restored</span>}
      {state === 'unavailable' && <span>Unavailable</span>}
      {(state === 'idle' || state === 'restoring') && onRestore && entry.trashEntryId && (
        <Button variant="link" waiting={state === 'restoring'} onClick={restore}>
          {state === 'restoring' ? 'Restoring…' : 'Revert'}
        </Button>
      )}
    </div>
  )
}
