import type { FileFilter, HostDialogs, HostWindow } from '@loomwell/desktop-host'
import { isRecord, type JsonRecord } from '@shared/json/records'
import { replaceFile } from '../files/replaceFile'

/** What a window wants saved or printed: a member of the command's arguments, or all of them. */
export const requestOf = (args: JsonRecord): JsonRecord =>
  isRecord(args.request) ? args.request : args

export interface SaveQuestion {
  title: string
  proposedName: string
  filters: readonly FileFilter[]
}

/** Writes the content where the user chooses. Returns false when the user cancelled. */
export async function saveWithDialog(
  dialogs: HostDialogs,
  question: SaveQuestion,
  content: string | Uint8Array,
  parent: HostWindow,
): Promise<boolean> {
  const path = await dialogs.saveFile(question, parent)
  if (!path) return false
  await replaceFile(path, content)
  return true
}
