/*
 * Shows a folder draft as a row with a text field and turns what happens there into calls of
 * rename, submit and discard. The draft lives with the caller: each change goes up through rename
 * and comes back as the value of the field. While the folder is being created, the field is
 * read-only and losing the focus no longer discards the draft, so the row is still there to show
 * an error.
 */
import { Folder } from 'lucide-react'
import { type CSSProperties, type FormEvent, type KeyboardEvent, useId } from 'react'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { usePageEscape } from '@renderer/kit/controls/usePageEscape'
import { isComposing } from '@renderer/kit/lib/isComposing'
import './NewFolderRow.css'
import type { NewFolder, NewFolderDraft } from './useNewFolder'

/**
 * The row exists only for a draft that has begun, so begin is left out and draft cannot be null.
 */
interface NewFolderRowProps extends Omit<NewFolder, 'draft' | 'begin'> {
  draft: NewFolderDraft
  style: CSSProperties
}

/** Names a folder where it will be. Leaving the field discards it. */
export function NewFolderRow({ draft, style, rename, discard, submit }: NewFolderRowProps) {
  const { name, parentPath, error, isCreating } = draft
  const noteId = useId()
  usePageEscape(discard)

  function create(event: FormEvent) {
    // Without this, the browser would submit the form itself and load a page.
    event.preventDefault()
    void submit()
  }

  function cancelByKey(event: KeyboardEvent) {
    // While text is being composed, Escape belongs to the input method.
    if (event.key !== 'Escape' || isComposing(event)) return
    event.preventDefault()
    // Keeps handlers further up from acting on the same key press.
    event.stopPropagation()
    discard()
  }

  return (
    <li className="file-area-row new-folder-row" style={style}>
      {isCreating ? <Spinner /> : <Folder />}
      <form onSubmit={create}>
        <input
          className="text-input"
          aria-label="Folder name"
          aria-invalid={error !== ''}
          aria-describedby={noteId}
          autoComplete="off"
          autoFocus
          readOnly={isCreating}
          spellCheck={false}
          value={name}
          // Another window may have the focus for a moment, to copy a name from it.
          onBlur={() => !isCreating && document.hasFocus() && discard()}
          onKeyDown={cancelByKey}
          onChange={(event) => rename(event.target.value)}
        />
        <div className="new-folder-note" id={noteId}>
          {error ? <FormMessage role="alert">{error}</FormMessage> : `${parentPath}/`}
        </div>
      </form>
    </li>
  )
}
