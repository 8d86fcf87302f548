import type { FileFilter, HostDialogs, HostWindow } from '@loomwell/desktop-host'
import { textOf, type JsonRecord } from '@shared/json/records'
import { bytesOf } from '@shared/loomwellProtocol'
import { plainLine } from '@shared/text/plainLine'
import { requestOf, saveWithDialog } from './saveDialog'

export { fittingName, requestOf, saveWithDialog } from './saveDialog'

/** Writes files where the user chooses. Return false when the user cancelled. */
export interface FileSaver {
  handleSaveTextFile(args: JsonRecord, window: HostWindow): Promise<boolean>
  handleSaveBinaryFile(args: JsonRecord, window: HostWindow): Promise<boolean>
}

const TEXT_KINDS: readonly FileFilter[] = [
  { name: 'HTML', extensions: ['html', 'htm'] },
  { name: 'Markdown', extensions: ['md', 'markdown'] },
]
const ANY_FILE: FileFilter = { name: 'All Files', extensions: ['*'] }

export function createFileSaver({ dialogs }: { dialogs: HostDialogs }): FileSaver {
  const save = (
    proposedName: string,
    filters: readonly FileFilter[],
    content: string | Uint8Array,
    window: HostWindow,
  ) => saveWithDialog(dialogs, { title: 'Save file', proposedName, filters }, content, window)

  return {
    async handleSaveTextFile(args, window) {
      const { contents, extension, filename } = requestOf(args)
      const kind = (textOf(extension) ?? '').trim().replace(/^\.+/, '').toLowerCase()
      const filters = TEXT_KINDS.filter(({ extensions }) => extensions.includes(kind))
      return save(nameOf(filename) || 'document', filters, String(contents ?? ''), window)
    },
    async handleSaveBinaryFile(args, window) {
      const { bytes = [], filename } = requestOf(args)
      const content = bytesOf(bytes)
      if (!content) throw new Error('This file has no content that can be saved.')
      const name = nameOf(filename) || 'download'
      return save(name, [...filterOf(name), ANY_FILE], content, window)
    },
  }
}

/**
 * The name that a deployment or a person gave, as one name in the folder that the dialog shows: some dialogs
 * would follow a path in it, and a sign that turns the direction of the text could hide its real ending.
 */
const nameOf = (filename: unknown) => plainLine(textOf(filename) ?? '').replace(/[\\/]+/g, '-')

function filterOf(name: string): FileFilter[] {
  const extension = /\.([^.]+)$/.exec(name)?.[1]?.toLowerCase()
  return extension ? [{ name: extension.toUpperCase(), extensions: [extension] }] : []
}
