import { type DragEvent, useEffect, useState } from 'react'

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

/** Lets people drop files on an element, which gets the handlers. */
export function useFileDrop(takeFiles: (event: DragEvent) => void, isEnabled = true) {
  /** How many elements inside each other the pointer has entered. */
  const [dragDepth, setDragDepth] = useState(0)
  const isDragActive = dragDepth > 0

  // No pointer moves during a drag. One that is over without a word has left an element that is gone.
  useEffect(() => {
    if (!isDragActive) return
    const end = () => setDragDepth(0)
    window.addEventListener('pointermove', end)
    return () => window.removeEventListener('pointermove', end)
  }, [isDragActive])

  const whileFilesMove = (handle: (event: DragEvent) => void) => (event: DragEvent) => {
    if (!isEnabled || !hasFileDragData(event)) return
    event.preventDefault()
    handle(event)
  }

  return {
    isDragActive,
    dropHandlers: {
      onDragEnter: whileFilesMove(() => setDragDepth((depth) => depth + 1)),
      onDragLeave: whileFilesMove(() => setDragDepth((depth) => Math.max(0, depth - 1))),
      onDragOver: whileFilesMove((event) => {
        event.dataTransfer.dropEffect = 'copy'
        setDragDepth((depth) => Math.max(1, depth))
      }),
      onDrop(event: DragEvent) {
        if (!isEnabled) return
        setDragDepth(0)
        // An element inside this one has taken them.
        if (event.isDefaultPrevented()) return
        event.preventDefault()
        takeFiles(event)
      },
    },
  }
}
