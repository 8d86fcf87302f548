import { Folder } from 'lucide-react'
import { type CSSProperties, type FormEvent, useId } from 'react'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { Spinner } from '@renderer/kit/controls/Spinner'
import './NewFolderRow.css'
import type { NewFolder, NewFolderDraft } from './useNewFolder'

interface NewFolderRowProps extends Pick<NewFolder, 'rename' | 'discard'> {
  draft: NewFolderDraft
  style: CSSProperties
  onSubmit(): void
}

/** Names a folder where it will be. Leaving the field discards it. */
export function NewFolderRow({ draft, style, rename, discard, onSubmit }: NewFolderRowProps) {
  const { name, parentPath, error, isCreating } = draft
  const noteId = useId()

  function submit(event: FormEvent) {
    event.preventDefault()
    onSubmit()
  }

  return (
    <li className="file-area-row new-folder-row" style={style}>
      {isCreating ? <Spinner /> : <Folder />}
      <form onSubmit={submit}>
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
          onBlur={() => !isCreating && discard()}
          onChange={(event) => rename(event.target.value)}
        />
        <div className="new-folder-note" id={noteId}>
          {error ? <FormMessage role="alert">{error}</FormMessage> : `${parentPath}/`}
        </div>
      </form>
    </li>
  )
}
