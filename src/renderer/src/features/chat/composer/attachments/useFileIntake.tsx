import { type DragEvent, useRef, useState } from 'react'
import { acceptedFiles, CHAT_ATTACHMENT_EXTENSIONS } from '@shared/knowledge/fileExtensions'

/** Some systems say what a drag carries only when it ends; such a drag may carry files. */
export function hasFileDragData({ dataTransfer }: Pick<DragEvent, 'dataTransfer'>): boolean {
  if (!dataTransfer) return false
  const { files, items, types } = dataTransfer
  return (
    files.length > 0 ||
    Array.from(items).some(({ kind }) => kind === 'file') ||
    types.length === 0 ||
    types.some((type) => type.toLowerCase() === 'files')
  )
}

/** The two ways in which a composer gets files: people drop them on it, or pick them. */
export function useFileIntake(takeFiles: (files: readonly File[]) => void, isEnabled = true) {
  const picker = useRef<HTMLInputElement>(null)
  /** How many elements inside each other the pointer has entered. */
  const [dragDepth, setDragDepth] = useState(0)

  const whileFilesMove = (handle: (event: DragEvent) => void) => (event: DragEvent) => {
    if (!isEnabled || !hasFileDragData(event)) return
    event.preventDefault()
    handle(event)
  }

  return {
    isDragActive: dragDepth > 0,
    /** For the element that takes drops. */
    dropHandlers: {
      onDragEnter: whileFilesMove(() => setDragDepth((depth) => depth + 1)),
      onDragLeave: whileFilesMove(() => setDragDepth((depth) => Math.max(0, depth - 1))),
      onDragOver: whileFilesMove((event) => {
        event.dataTransfer.dropEffect = 'copy'
        setDragDepth((depth) => Math.max(1, depth))
      }),
      onDrop(event: DragEvent) {
        if (!isEnabled) return
        event.preventDefault()
        setDragDepth(0)
        takeFiles(Array.from(event.dataTransfer.files))
      },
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
