/*
 * Chooses an icon for a file from its content type and name, with its `type` as the last resort.
 */
import { File, FileCode, FileSpreadsheet, FileText, Image, type LucideIcon } from 'lucide-react'
import type { IndexedFile } from './sources/knowledgeWalk'

/** The first rule that holds decides. */
const RULES: [holds: (file: Pick<IndexedFile, 'name' | 'contentType'>) => boolean, LucideIcon][] = [
  [({ contentType }) => contentType?.startsWith('image/') ?? false, Image],
  [({ contentType, name }) => contentType === 'application/pdf' || name.endsWith('.pdf'), FileText],
  [({ name }) => /\.html?$/.test(name), FileCode],
  [({ name }) => /\.(xlsx?|csv)$/.test(name), FileSpreadsheet],
]

export function pickFileIcon({ name, type, contentType }: IndexedFile): LucideIcon {
  // The endings in the rules are in lower case, so "Report.PDF" has to be lowered before it can
  // match.
  const file = { name: name.toLowerCase(), contentType }
  const [, icon] = RULES.find(([holds]) => holds(file)) ?? []
  // Reached without an icon when no rule holds: "notes.md" gets `File` as a file asset and
  // `FileText` otherwise.
  return icon ?? (type === 'file_asset' ? File : FileText)
}
