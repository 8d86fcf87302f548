import { type ClipboardEvent, useRef } from 'react'
import { useFileDrop } from '@renderer/kit/controls/useFileDrop'
import { pastedFiles } from '@renderer/kit/lib/pastedFiles'
import { acceptedFiles, CHAT_ATTACHMENT_EXTENSIONS } from '@shared/knowledge/fileExtensions'

/** The three ways in which a composer gets files: people drop them on it, paste or pick them. */
export function useFileIntake(takeFiles: (files: readonly File[]) => void, isEnabled = true) {
  const picker = useRef<HTMLInputElement>(null)
  const drop = useFileDrop(
    ({ dataTransfer }) => takeFiles(Array.from(dataTransfer.files)),
    isEnabled,
  )

  return {
    /** With the handlers for the element that takes drops. */
    ...drop,
    onPaste(event: ClipboardEvent) {
      const files = pastedFiles(event.clipboardData)
      if (!isEnabled || files.length === 0) return
      event.preventDefault()
      takeFiles(files)
    },
    openFilePicker: () => picker.current?.click(),
    /** Has to stand somewhere in the composer; nobody sees it. */
    filePicker: (
      <input
        ref={picker}
        type="file"
        multiple
        hidden
        accept={acceptedFiles(CHAT_ATTACHMENT_EXTENSIONS)}
        onChange={({ target }) => {
          takeFiles(Array.from(target.files ?? []))
          // Otherwise nothing happens when the same file is picked again.
          target.value = ''
        }}
      />
    ),
  }
}
