/*
 * Shows the folder connected to the current conversation, with ways to change or remove it until
 * the first message; after that only its name remains. useFolderStatus polls the connection and
 * carries out the removal, and both report through onConnectionChange, so the chip disappears when
 * its owner passes a null connection back.
 */
import { Folder, X } from 'lucide-react'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { usePlatform } from '@renderer/services/session/platform'
import type { ComposerLocalFolder } from '../composerTypes'
import { LocalFolderMenu } from './LocalFolderMenu'
import { useFolderStatus } from './useFolderStatus'

interface LocalFolderChipProps extends ComposerLocalFolder {
  /** The pressed button goes with its folder. */
  onRemove: () => void
}

/** The folder that agents reach in this conversation. */
export function LocalFolderChip({ onRemove, ...folder }: LocalFolderChipProps) {
  const { conversationId, connection, hasMessages, pending } = folder
  const { isRemoving, error, remove } = useFolderStatus(usePlatform().bridge?.localBridge, folder)
  // A connection that belongs to another conversation is not shown, so switching chats never puts
  // a foreign folder here.
  const isShown = conversationId !== null && connection?.conversation_id === conversationId
  const alert = error && (
    <span role="alert" className="local-folder-error">
      {error}
    </span>
  )
  // A removal error of this conversation is still shown when there is no folder to display.
  if (!isShown) return alert || null
  const name = connection.folder_name
  // Removal and setup block each other: either one makes both the menu and the remove button wait.
  const isBusy = isRemoving || pending
  return (
    <div className="local-folder-chip" aria-label="Selected local folder" aria-live="polite">
      <Folder />
      {hasMessages ? (
        <span title={name}>{name}</span>
      ) : (
        <>
          <LocalFolderMenu key={conversationId} {...folder} folderName={name} pending={isBusy} />
          <IconButton
            variant="borderless"
            size="xs"
            aria-label="Remove local folder"
            title="Remove local folder"
            waiting={isBusy}
            onClick={() => {
              // The caller is told first, while the button still exists and can hand over the
              // focus. The promise needs no catch, because remove turns its failures into the
              // error shown below.
              onRemove()
              void remove(conversationId)
            }}
          >
            <X />
          </IconButton>
        </>
      )}
      {/* The lease ended, most often with the program: agents reach nothing here any more. */}
      {!connection.active && <span>(not connected)</span>}
      {isRemoving && <span className="visually-hidden">Removing folder…</span>}
      {alert}
    </div>
  )
}
