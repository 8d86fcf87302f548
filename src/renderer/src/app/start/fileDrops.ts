const carriesFiles = ({ files, items }: DataTransfer): boolean =>
  files.length > 0 || Array.from(items).some(({ kind }) => kind === 'file')

/**
 * Lets a file that nobody took drop into nothing: the window would leave the program and show the file.
 * Returns a function that ends the guard.
 */
export function guardAgainstStrayFiles(page: Document): () => void {
  function onDragOver(event: DragEvent) {
    if (event.defaultPrevented || !event.dataTransfer || !carriesFiles(event.dataTransfer)) return
    event.preventDefault()
    if (event.dataTransfer.effectAllowed !== 'uninitialized') event.dataTransfer.dropEffect = 'none'
  }
  function onDrop(event: DragEvent) {
    if (event.defaultPrevented || !event.dataTransfer || !carriesFiles(event.dataTransfer)) return
    event.preventDefault()
  }
  page.addEventListener('dragover', onDragOver)
  page.addEventListener('drop', onDrop)
  return () => {
    page.removeEventListener('dragover', onDragOver)
    page.removeEventListener('drop', onDrop)
  }
}
