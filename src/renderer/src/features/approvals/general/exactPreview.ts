import { isRecord, type JsonRecord, recordOf, textOf } from '@shared/json/records'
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
  /** What is said of a local action is what its tool is given. */
  isConsistent: boolean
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

/** A preview and the arguments of its tool may both have them. */
const SAID_TWICE = [...LOCAL_FACTS, 'command', 'old_text', 'new_text', 'content']

/** Names that the tool for edits reads in place of the others. */
const OTHER_NAMES = [
  ['oldText', 'old_text'],
  ['newText', 'new_text'],
] as const

/** Where only one of them speaks, they are not at odds. */
const agree = (one: unknown, other: unknown) => (one ?? other ?? null) === (other ?? one ?? null)

const saysWhatIsGiven = (preview: JsonRecord, given: JsonRecord): boolean =>
  SAID_TWICE.every((name) => agree(preview[name], given[name])) &&
  OTHER_NAMES.every(([name, shown]) => agree(given[name], preview[shown]))

/** Leaves out whatever cannot be read; compare the length to know. */
const exactReplacements = (value: unknown): Replacement[] =>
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
  const given = isLocal ? recordOf(preview.arguments) : {}
  const { old_text, new_text } = preview
  const isWrite = WRITES.has(operation) || (isLocal && tool === 'localWrite')
  const content =
    textOf(preview.resulting_content) ?? textOf(preview.content) ?? textOf(given.content)
  return {
    isLocal,
    isExact,
    isConsistent: saysWhatIsGiven(preview, given),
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

/** Whether it says how often it replaces, or leaves that out. */
const isCounted = (edit: unknown) =>
  isRecord(edit) && typeof (edit.replace_all ?? false) === 'boolean'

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
const PATHS_NEEDED: ReadonlyMap<string, number> = new Map([
  ['createDirectory', 1],
  ['createDocument', 1],
  ['replaceDocument', 1],
  ['editDocument', 1],
  ['resolveDocumentConflict', 1],
  ['saveOutput', 1],
  ['adoptDocumentImages', 1],
  ['insertImageIntoDocument', 1],
  ['downloadImage', 1],
  ['movePath', 2],
  ['copyPath', 2],
])

const tells = ({ localFacts }: ExactPreview, ...names: string[]) =>
  names.every((name) => localFacts.some(([told]) => told === name))

/** What a person has to see of each local tool. */
const LOCAL_TOOLS: ReadonlyMap<string, (shown: ExactPreview) => boolean> = new Map([
  ['localRunCommand', ({ command }) => Boolean(command)],
  ['localEdit', (shown) => shown.localEdit !== undefined && tells(shown, 'path')],
  ['localWrite', (shown) => shown.content !== undefined && tells(shown, 'path')],
  ['localDelete', (shown) => tells(shown, 'path')],
  ['localCopyToLocal', (shown) => tells(shown, 'source_path', 'destination_path')],
  ['localCopyToSpace', (shown) => tells(shown, 'source_path', 'destination_path')],
])
const hasPlace = ({ localFacts }: ExactPreview) => localFacts.length > 0

/** Whether a person sees all that would happen. Nobody can allow what they do not see. */
export function isWholeEffectShown(read: ReadProposal, shown: ExactPreview): boolean {
  const { operation, tool, paths, isKnowledgeChange } = read
  if (shown.isLocal)
    return shown.isExact && shown.isConsistent && (LOCAL_TOOLS.get(tool) ?? hasPlace)(shown)
  if (shown.googleDoc) {
    const { facts, replacements } = shown.googleDoc
    const edits = googleDocEdits(facts)
    return (
      Boolean(textOf(facts.document_id)) &&
      replacements.length > 0 &&
      replacements.length === edits.length &&
      edits.every(isCounted)
    )
  }
  // Their effect has a form of its own, which is missing here.
  const isUntold = tool === 'editGoogleDoc' || LOCAL_TOOLS.has(tool)
  if (!isKnowledgeChange) return read.tasks.length < 2 && (read.isOfSubagent || !isUntold)
  return (
    !read.hasUnreadablePath &&
    paths.length >= (PATHS_NEEDED.get(operation) ?? 0) &&
    (!WRITES.has(operation) || shown.content !== undefined)
  )
}
