import { parse } from 'node:path'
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

/** File systems count the bytes of a name, and a Chinese letter has three. This leaves room for the extension. */
const MAX_BYTES = 200

/** Shortens a name that no file system takes. */
export function fittingName(name: string): string {
  const { name: stem, ext } = parse(name)
  return stem.slice(0, new TextEncoder().encodeInto(stem, new Uint8Array(MAX_BYTES)).read) + ext
}

/** Writes the content where the user chooses. Returns false when the user cancelled. */
export async function saveWithDialog(
  dialogs: HostDialogs,
  question: SaveQuestion,
  content: string | Uint8Array,
  parent: HostWindow,
): Promise<boolean> {
  const proposedName = fittingName(question.proposedName)
  const path = await dialogs.saveFile({ ...question, proposedName }, parent)
  if (!path) return false
  await replaceFile(path, content)
  return true
}
