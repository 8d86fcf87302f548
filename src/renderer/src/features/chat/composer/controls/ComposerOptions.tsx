/*
 * Puts a plus button in the composer that opens a panel with up to three offers: file upload, a
 * local folder and global search. Each offer depends on a prop, and the panel's open state is
 * shared by the handlers here. Folder setup is wrapped on its way to LocalFolderMenu, so that a
 * working connection also closes the panel and tells the composer that writing can go on.
 */
import { Globe, Info, Paperclip, Plus } from 'lucide-react'
import { useRef, useState } from 'react'
import { FloatingPanel } from '@renderer/kit/controls/FloatingPanel'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import type { ComposerGlobalSearch, ComposerLocalFolder } from '../composerTypes'
import { LocalFolderMenu } from '../localFolder/LocalFolderMenu'

interface ComposerOptionsProps {
  /** Absent where no files can be attached. */
  onUpload?: () => void
  localFolder?: ComposerLocalFolder
  globalSearch?: ComposerGlobalSearch
  /** The message can be written. */
  onDone: () => void
}

/** What else a message can bring along, or a conversation begin with. */
export function ComposerOptions({
  onUpload,
  localFolder,
  globalSearch,
  onDone,
}: ComposerOptionsProps) {
  const button = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  // This return has to stay below the hooks, since React needs them to run in the same order on
  // each render.
  if (!onUpload && !localFolder && !globalSearch) return null

  async function setUpFolder(shortcutId?: string) {
    // Without a local folder the call yields undefined, which becomes null here, the same answer
    // as when the person picks no folder.
    const outcome = (await localFolder?.onSetup(shortcutId)) ?? null
    // Only an active connection closes the panel. After a cancelled or failed setup it stays open,
    // which keeps LocalFolderMenu mounted inside it to show the problem in place.
    if (outcome?.connection?.active) {
      setIsOpen(false)
      onDone()
    }
    // The wrapper must hand the outcome on, because LocalFolderMenu reads the error and the saved
    // folder from it.
    return outcome
  }

  return (
    <>
      <IconButton
        ref={button}
        variant="borderless"
        aria-label="Composer options"
        title="Composer options"
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <Plus />
      </IconButton>
      {isOpen && (
        <FloatingPanel
          label="Composer options"
          className="composer-options"
          placement="above"
          anchorRef={button}
          onClose={() => setIsOpen(false)}
        >
          {onUpload && (
            <button
              type="button"
              className="floating-menu-item"
              onClick={() => {
                setIsOpen(false)
                // The system's dialog gives the focus back to where it was.
                onDone()
                onUpload()
              }}
            >
              <Paperclip />
              Upload files
            </button>
          )}
          {localFolder && <LocalFolderMenu {...localFolder} onSetup={setUpFolder} />}
          {globalSearch && <GlobalSearchOption {...globalSearch} waiting={localFolder?.pending} />}
        </FloatingPanel>
      )}
    </>
  )
}

/**
 * The toggle waits while a folder setup is pending, because both settle how the conversation
 * begins. Once locked, it gets the reason as its disabled value, and the tooltip and the small
 * text say the same, so the explanation does not depend on trying the toggle.
 */
const GlobalSearchOption = ({
  isOn,
  isLocked,
  waiting,
  onChange,
}: ComposerGlobalSearch & { waiting?: boolean }) => (
  <div className="composer-option">
    <Globe />
    <span>Global search</span>
    <Tooltip
      text={`Search across your organization's documents. ${
        isLocked
          ? 'This setting is fixed for this conversation.'
          : 'Turn on before starting a conversation.'
      }`}
    >
      <span role="img" tabIndex={0} aria-label="About global search">
        <Info />
      </span>
    </Tooltip>
    <SlideToggle
      label="Global search"
      size={{ width: 32, height: 18, thumbSize: 12, inset: 2 }}
      checked={isOn}
      disabled={isLocked && 'This setting is fixed for this conversation.'}
      waiting={waiting}
      onChange={onChange}
    />
    {isLocked && <small>Fixed for this conversation</small>}
  </div>
)
