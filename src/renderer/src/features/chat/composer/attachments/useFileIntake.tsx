import { useRef } from 'react'
import { useFileDrop } from '@renderer/kit/controls/useFileDrop'
import { acceptedFiles, CHAT_ATTACHMENT_EXTENSIONS } from '@shared/knowledge/fileExtensions'

/** The two ways in which a composer gets files: people drop them on it, or pick them. */
export function useFileIntake(takeFiles: (files: readonly File[]) => void, isEnabled = true) {
  const picker = useRef<HTMLInputElement>(null)
  const drop = useFileDrop(
    ({ dataTransfer }) => takeFiles(Array.from(dataTransfer.files)),
    isEnabled,
  )

  return {
    /** With the handlers for the element that takes drops. */
    ...drop,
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
