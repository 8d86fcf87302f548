import type { HostDialogs, HostWindow } from '@loomwell/desktop-host'
import type { JsonRecord } from '@shared/json/records'

/** Writes files where the user chooses; answers false when the user cancelled. */
export interface FileSaver {
  handleSaveTextFile(args: JsonRecord, window: HostWindow): Promise<boolean>
  handleSaveBinaryFile(args: JsonRecord, window: HostWindow): Promise<boolean>
}

const unavailable = async () => {
  throw new Error('Saving files is not available in this build.')
}

export function createFileSaver(_deps: { dialogs: HostDialogs }): FileSaver {
  return { handleSaveTextFile: unavailable, handleSaveBinaryFile: unavailable }
}
