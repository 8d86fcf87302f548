/*
 * Opens a panel to choose a saved folder, add a new one or forget a saved one, and runs the setup
 * through onSetup. The same component serves as a menu row without a folder name and as the name
 * button of a connected folder. The menu owns the list, the error and the open state, and
 * SavedFolders and its rows only display them and call back. Because a setup can outlast the panel
 * and even the menu, its result is checked for being the latest, and a problem goes to the menu or
 * to a toast.
 */
import { ChevronRight, Folder, FolderPlus, Monitor, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { SavedFolder } from '@shared/bridge'
import { FloatingPanel } from '@renderer/kit/controls/FloatingPanel'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { pressable } from '@renderer/kit/controls/pressable'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { SearchField } from '@renderer/kit/controls/SearchField'
import { nextFrame } from '@renderer/kit/lib/nextFrame'
import { textFinder } from '@renderer/kit/lib/plainLetters'
import { toast } from '@renderer/kit/toasts/toastStore'
import { usePlatform } from '@renderer/services/session/platform'
import type { ComposerLocalFolder } from '../composerTypes'
import './LocalFolder.css'
import { useSavedFolders } from './useSavedFolders'

interface LocalFolderMenuProps extends Pick<
  ComposerLocalFolder,
  'hasMessages' | 'pending' | 'onSetup'
> {
  /** The folder of the conversation, to be replaced by another one. */
  folderName?: string
}

/** Long enough for two sentences that nobody waited for. */
const READING_MS = 10_000

/**
 * The order decides which reason is told: no desktop app comes first, then a running setup, then a
 * conversation that has begun.
 */
function hintOf(isDesktop: boolean, { pending, hasMessages }: LocalFolderMenuProps): string {
  if (!isDesktop) return 'Local Folder access is available only in the desktop app.'
  if (pending) return 'Setting up…'
  return hasMessages ? 'Available before the first message' : 'Choose a local folder'
}

/** Lets the agents work in a folder of this computer, as long as the conversation has not begun. */
export function LocalFolderMenu(props: LocalFolderMenuProps) {
  const { hasMessages, pending, onSetup, folderName } = props
  const bridge = usePlatform().bridge?.localBridge
  const button = useRef<HTMLButtonElement>(null)
  // Numbers the setups, so that only the newest one reports. If a second starts while the first
  // still waits, the counter is 2, and the first finds that its 1 no longer matches and drops its
  // result.
  const latestSetup = useRef(0)
  const [isOpen, setIsOpen] = useState(false)
  const [error, setError] = useState('')
  // Kept here and not in the panel, because a setup adds its folder after the panel has closed.
  const saved = useSavedFolders(bridge)
  // The effect sets this to true on each mount instead of relying on the initial value, because
  // React's StrictMode runs cleanup and effect once more in development.
  const isOnScreen = useRef(false)
  useEffect(() => {
    isOnScreen.current = true
    return () => {
      isOnScreen.current = false
    }
  }, [])

  /** The person may have gone to another chat while the system asked them for a folder. */
  function report(problem: string, isLeaving = false) {
    // A mounted menu shows the problem itself. One that is gone, or is about to go, could not, so
    // a toast takes over.
    if (isOnScreen.current && !isLeaving) setError(problem)
    else toast.error(problem, { duration: READING_MS })
  }

  async function setUp(shortcutId?: string) {
    const setup = ++latestSetup.current
    setError('')
    // Closing the panel removes the row that was pressed, so the focus moves to the button that
    // opened it, before the wait begins.
    setIsOpen(false)
    button.current?.focus()
    try {
      const outcome = await onSetup(shortcutId)
      // An empty outcome means that the person picked no folder: nothing changes and nothing is
      // reported.
      if (setup !== latestSetup.current || !outcome) return
      // The former folder goes from the screen, and this menu with it, when no other took its place.
      const isRemoved = folderName !== undefined && outcome.conversation !== null
      if (outcome.error) report(outcome.error, isRemoved)
      // Runs even when an error came along, since the folder can be saved without being connected.
      // A folder already in the list is not added twice.
      if (outcome.shortcut) saved.add(outcome.shortcut)
    } catch {
      // A failure of a setup that a newer one has replaced stays silent, or it would look like the
      // failure of the newer one.
      if (setup === latestSetup.current)
        report(
          'Local Folder setup did not finish. Your draft is unchanged; try again or send normally.',
        )
    }
  }

  async function forget(id: string) {
    setError('')
    // The hook lets the rejection through and keeps the row, so this is the place where the person
    // learns of it.
    await saved.remove(id).catch(() => setError('Could not remove this saved folder. Try again.'))
    // Its row took the focus along.
    nextFrame(() => recoverFocus(document.querySelector('.local-folders input')))
  }

  function toggle() {
    // The list is read on each opening, not on closing, so it also shows changes made elsewhere
    // since the last time.
    if (!isOpen) void saved.read()
    setIsOpen(!isOpen)
  }

  return (
    <>
      <button
        ref={button}
        type="button"
        className={folderName ? 'local-folder-name' : 'floating-menu-item'}
        aria-label={folderName && `Change selected local folder: ${folderName}`}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        title={folderName ? `Change folder: ${folderName}` : hintOf(bridge !== undefined, props)}
        onClick={toggle}
        {...pressable({ waiting: pending })}
      >
        {folderName ?? (
          <>
            <Monitor />
            <span className="floating-menu-item-label">Computer</span>
            <ChevronRight />
          </>
        )}
      </button>
      {error && !isOpen && (
        <p role="alert" className="local-folder-error">
          {error}
        </p>
      )}
      {isOpen && (
        <FloatingPanel
          label="Local folders"
          className="local-folders"
          placement={folderName ? 'under' : 'beside'}
          anchorRef={button}
          onClose={() => setIsOpen(false)}
        >
          {bridge ? (
            <SavedFolders
              saved={saved}
              hasMessages={hasMessages}
              isBusy={pending || saved.removingId !== null}
              error={error}
              onChoose={(id) => void setUp(id)}
              onForget={(id) => void forget(id)}
            />
          ) : (
            <p>
              Local Folder access is available only in the Loomwell desktop app. You can still
              upload files or continue in Chat.
            </p>
          )}
        </FloatingPanel>
      )}
    </>
  )
}

interface SavedFoldersProps {
  saved: Pick<ReturnType<typeof useSavedFolders>, 'folders' | 'reading'>
  hasMessages: boolean
  isBusy: boolean
  /**
   * Shown inside the panel while it is open; the menu shows the same error beneath its button once
   * the panel is closed.
   */
  error: string
  /** Without an id the person picks a folder that is not saved yet. */
  onChoose: (id?: string) => void
  onForget: (id: string) => void
}

function SavedFolders({
  saved,
  hasMessages,
  isBusy,
  error,
  onChoose,
  onForget,
}: SavedFoldersProps) {
  // The search lives only as long as the panel, so each opening starts with an empty field.
  const [search, setSearch] = useState('')
  const isWanted = textFinder(search)
  // Only names are searched; the path appears in a row's tooltip but does not count as a match.
  const found = saved.folders.filter(({ name }) => isWanted(name))
  // Shared by "Add Folder" and each row, so all ways to choose a folder are blocked for the same
  // reasons. It is spread after onClick, so whatever it sets takes precedence over the props
  // before it.
  const choice = pressable({
    disabled: hasMessages && 'Folders can only be added or changed before the first message.',
    waiting: isBusy,
  })
  // Yields a text in place of the list, or false when there are rows to show. With three folders
  // and the search "tax" matching none, it says that no folders match “tax”; with one match it is
  // false and the list appears. During a new read or after a failed one the text also hides rows
  // known from before.
  const note = {
    running: 'Loading saved folders…',
    failed: 'Saved folders could not be loaded. Add Folder to choose one again.',
    done:
      saved.folders.length === 0
        ? 'No saved local folders yet.'
        : found.length === 0 && `No folders match “${search}”.`,
  }[saved.reading]
  return (
    <>
      {hasMessages && <p>Folders can only be added or changed before the first message.</p>}
      <SearchField label="Search folders" value={search} onChange={setSearch} />
      <button type="button" className="floating-menu-item" onClick={() => onChoose()} {...choice}>
        <FolderPlus />
        Add Folder
      </button>
      {note ? (
        <p role="status">{note}</p>
      ) : (
        <ul aria-label="Saved local folders">
          {found.map((folder) => (
            <SavedFolderRow
              key={folder.id}
              folder={folder}
              choice={choice}
              isBusy={isBusy}
              onChoose={onChoose}
              onForget={onForget}
            />
          ))}
        </ul>
      )}
      {error && (
        <p role="alert" className="local-folder-error">
          {error}
        </p>
      )}
    </>
  )
}

interface SavedFolderRowProps extends Pick<SavedFoldersProps, 'isBusy' | 'onChoose' | 'onForget'> {
  folder: SavedFolder
  /**
   * Made once by SavedFolders and passed down, so a row cannot be open to choice while "Add
   * Folder" is blocked.
   */
  choice: ReturnType<typeof pressable>
}

/**
 * The two buttons follow different rules: choosing is blocked once the conversation has messages,
 * while forgetting a saved folder only waits for a running setup or removal.
 */
const SavedFolderRow = ({
  folder: { id, name, path },
  choice,
  isBusy,
  onChoose,
  onForget,
}: SavedFolderRowProps) => (
  <li>
    <button
      type="button"
      className="floating-menu-item"
      aria-label={`Add ${name}`}
      title={path}
      onClick={() => onChoose(id)}
      {...choice}
    >
      <Folder />
      <span className="floating-menu-item-label">{name}</span>
    </button>
    <IconButton
      variant="borderless"
      size="xs"
      aria-label={`Remove saved folder: ${name}`}
      title={`Remove saved folder${path && `: ${path}`} (does not delete files)`}
      waiting={isBusy}
      onClick={() => onForget(id)}
    >
      <X />
    </IconButton>
  </li>
)
