/** The files on the clipboard, such as a screenshot. Whoever copies words or cells gets a picture of them, too. */
export function pastedFiles(clipboard: DataTransfer): File[] {
  const isText = clipboard.getData('text/plain') !== '' && clipboard.getData('text/html') !== ''
  return isText ? [] : Array.from(clipboard.files)
}
