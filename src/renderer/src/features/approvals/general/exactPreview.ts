import { isRecord, textOf, type JsonRecord } from '@shared/json/records'
import type { ReadProposal } from './proposalWording'

export interface Replacement {
  search: string
  replace: string
  replaceAll: boolean
}

export interface GoogleDocEdit {
  facts: JsonRecord
  replacements: readonly Replacement[]
}

/** Whatever of an action can be shown exactly. */
export interface ExactPreview {
  isLocal: boolean
  /** The deployment vouches for what it says about a local action. */
  isExact: boolean
  command?: string
  /** Where a local file action reads and writes. */
  localFacts: readonly (readonly [name: string, value: string])[]
  localEdit?: Replacement
  /** The text that a document or file will hold. */
  content?: string
  replacements: readonly Replacement[]
  googleDoc?: GoogleDocEdit
}

const LOCAL_FACTS = ['path', 'source_path', 'destination_path', 'expected_sha256', 'classification']

/** Leaves out whatever cannot be read; compare the length to know. */
export const exactReplacements = (value: unknown): Replacement[] =>
  (Array.isArray(value) ? value : []).flatMap((each) => {
    if (!isRecord(each)) return []
    const { search, replace, replace_all } = each
    return typeof search === 'string' && typeof replace === 'string'
      ? [{ search, replace, replaceAll: replace_all === true }]
      : []
  })

export function readExactPreview(
  { tool, operation, preview }: ReadProposal,
  previewKind: unknown,
): ExactPreview {
  const isLocal = preview.local_effect === true
  const isExact = !isLocal || preview.exact === true
  const given = isLocal && isRecord(preview.arguments) ? preview.arguments : {}
  const { old_text, new_text } = preview
  const isWrite = WRITES.has(operation) || (isLocal && tool === 'localWrite')
  const content =
    textOf(preview.resulting_content) ?? textOf(preview.content) ?? textOf(given.content)
  return {
    isLocal,
    isExact,
    command: isLocal && tool === 'localRunCommand' ? textOf(preview.command) : undefined,
    localFacts: isLocal
      ? LOCAL_FACTS.flatMap((name) => {
          const value = preview[name] ?? given[name]
          return typeof value === 'string' ? [[name, value] as const] : []
        })
      : [],
    localEdit:
      tool === 'localEdit' &&
      isExact &&
      typeof old_text === 'string' &&
      typeof new_text === 'string'
        ? { search: old_text, replace: new_text, replaceAll: false }
        : undefined,
    content: previewKind === 'content' || isWrite ? content : undefined,
    replacements: exactReplacements(preview.operations),
    googleDoc:
      tool === 'editGoogleDoc' && isRecord(preview.google_doc_edit)
        ? readGoogleDocEdit(preview.google_doc_edit)
        : undefined,
  }
}

const googleDocEdits = ({ edits }: JsonRecord): unknown[] => (Array.isArray(edits) ? edits : [])

const readGoogleDocEdit = (facts: JsonRecord): GoogleDocEdit => ({
  facts,
  replacements: exactReplacements(
    googleDocEdits(facts).map((edit) => (isRecord(edit) ? { ...edit, search: edit.find } : edit)),
  ),
})

/** Operations that put a text into a document. */
const WRITES: ReadonlySet<string> = new Set([
  'createDocument',
  'replaceDocument',
  'editDocument',
  'resolveDocumentConflict',
])

/** Operations that say nothing without so many paths. */
const PATHS_NEEDED: Readonly<Record<string, number>> = {
  createDirectory: 1,
  createDocument: 1,
  replaceDocument: 1,
  editDocument: 1,
  resolveDocumentConflict: 1,
  saveOutput: 1,
  adoptDocumentImages: 1,
  insertImageIntoDocument: 1,
  downloadImage: 1,
  movePath: 2,
  copyPath: 2,
}

/** What a local tool does beside the file that it names. */
const LOCAL_PARTS: Readonly<Record<string, (shown: ExactPreview) => boolean>> = {
  localRunCommand: ({ command }) => Boolean(command),
  localEdit: ({ localEdit }) => localEdit !== undefined,
  localWrite: ({ content }) => content !== undefined,
}

/** Whether a person sees all that would happen. Nobody can allow what they do not see. */
export function isWholeEffectShown(read: ReadProposal, shown: ExactPreview): boolean {
  const { operation, tool, paths, isKnowledgeChange } = read
  if (shown.isLocal) {
    const isPartShown = LOCAL_PARTS[tool]?.(shown) ?? true
    const isPlaceShown = tool === 'localRunCommand' || shown.localFacts.length > 0
    return shown.isExact && isPartShown && isPlaceShown
  }
  if (shown.googleDoc) {
    const { facts, replacements } = shown.googleDoc
    return (
      typeof facts.document_id === 'string' &&
      replacements.length > 0 &&
      replacements.length === googleDocEdits(facts).length
    )
  }
  if (!isKnowledgeChange) return true
  return (
    paths.length >= (PATHS_NEEDED[operation] ?? 0) &&
    (!WRITES.has(operation) || shown.content !== undefined)
  )
}
