import {
  anything,
  byMember,
  having,
  listOf,
  number,
  oneOf,
  text,
  textOfLength,
  where,
  type Checked,
} from '@shared/json/checks'
import { parseJson, recordOf, textOf } from '@shared/json/records'
import { ANNOTATED_LINK, CITATION_MARKER, isEscaped } from './citationMarks'
import type { CitationSource } from './citationSource'
import { isSafeCitationUrl } from './citationUrl'
import { maskMarkdownCode } from './markdownCode'
import { copyableChatText } from './portableText'

const SENTINEL = '<!-- loomwell:references:v1'
const BUNDLE = new RegExp(String.raw`^${SENTINEL}\n([^\r\n]*)\n-->\n?$`)

const isReferenceId = where(textOfLength(10, 10), (id) => /^[A-Za-z0-9]+$/.test(id))

const isReferenceRecord = byMember('type', {
  web_search_result: having(
    {
      type: oneOf(['web_search_result']),
      reference_id: isReferenceId,
      title: text,
      url: where(text, isSafeCitationUrl),
    },
    { locator: anything },
  ),
  loomwell_document: having(
    {
      type: oneOf(['loomwell_document']),
      reference_id: isReferenceId,
      document: having({ path: text, title: text }, { absolute_path: anything, id: anything }),
    },
    { locator: anything },
  ),
})

type ReferenceRecord = Checked<typeof isReferenceRecord>

const isPayload = having({
  version: oneOf([1]),
  references: where(listOf(isReferenceRecord), (records) => {
    return new Set(records.map((record) => record.reference_id)).size === records.length
  }),
})

/** What a document cites, kept in a comment that ends it. */
interface DocumentReferenceBundle {
  /** The document without the bundle. */
  body: string
  /** What follows the body, with the blank lines before it. */
  written: string
  records: ReferenceRecord[]
}

/** Undefined without a bundle, and for a damaged one: nothing is made of half of its records. */
function readBundle(markdown: string): DocumentReferenceBundle | undefined {
  if (!markdown.includes(SENTINEL)) return undefined
  const [before = '', ...after] = maskMarkdownCode(markdown).split(SENTINEL)
  const start = before.length
  if (after.length !== 1 || !/(^|\n)$/.test(before)) return undefined
  const payload = parseJson(BUNDLE.exec(markdown.slice(start))?.[1] ?? '')
  if (!isPayload(payload)) return undefined
  const body = markdown.slice(0, start).replace(/\n\n$/, '')
  return { body, written: markdown.slice(body.length), records: payload.references }
}

const numberOf = (value: unknown) => (number(value) ? value : undefined)

function toCitationSource(record: ReferenceRecord, position: number): CitationSource {
  const locator = recordOf(record.locator)
  const common = {
    id: record.reference_id,
    referenceId: record.reference_id,
    kind: record.type,
    content: '',
    citationIndex: position + 1,
    quote: textOf(locator.quote),
    lineNumber: numberOf(locator.line_start),
    lineEnd: numberOf(locator.line_end),
  }
  if (record.type === 'web_search_result') {
    return { ...common, path: record.url, url: record.url, title: record.title }
  }
  const { path, title, absolute_path, id } = record.document
  return {
    ...common,
    path,
    absolutePath: textOf(absolute_path) ?? path,
    title,
    documentId: textOf(id),
  }
}

/** What a stored document cites; nothing when its bundle is missing or damaged. */
export const documentReferenceCitations = (markdown: string): CitationSource[] =>
  readBundle(markdown)?.records.map(toCitationSource) ?? []

/** A stored document without its bundle, as people read and edit it. */
export const documentMarkdownBody = (markdown: string): string =>
  readBundle(markdown)?.body ?? markdown

/** A stored document for use elsewhere. */
export const copyableDocumentText = (markdown: string): string =>
  copyableChatText(documentMarkdownBody(markdown), documentReferenceCitations(markdown))

const MERGED_BUNDLE = new RegExp(
  String.raw`${SENTINEL}\n(?:(?:<<<<<<<|=======|>>>>>>>|\{)[^\n]*\n)*-->\n?`,
  'g',
)
const BLANK_CONFLICT = /^<<<<<<< mine\n\s*=======\n\s*>>>>>>> theirs\n?/gm

/** A text that joins two documents, without their bundles: nobody decides about those by hand. */
export const mergedMarkdownBody = (merged: string): string =>
  merged.includes(SENTINEL)
    ? merged.replace(MERGED_BUNDLE, '').replace(BLANK_CONFLICT, '').replace(/\n\n$/, '')
    : merged

/** Whether a document has a bundle that cannot be read. Saving would lose what it cites. */
export const documentReferenceBundleIsCorrupt = (markdown: string): boolean =>
  maskMarkdownCode(markdown).includes(SENTINEL) && !readBundle(markdown)

/** The text to store for an edited document: with the records of the last stored ones that it still cites. */
export function preserveDocumentReferenceBundle(
  markdown: string,
  ...previousMarkdown: string[]
): string {
  const previous = previousMarkdown.flatMap((stored) => readBundle(stored) ?? [])
  if (previous.length === 0) return markdown
  const body = documentMarkdownBody(markdown)
  const cited = citedReferenceIds(body)
  const records = previous
    .flatMap((bundle) => bundle.records)
    .filter((record) => cited.has(record.reference_id))
  const references = Array.from(new Map(records.map((each) => [each.reference_id, each])).values())
  if (references.length === 0) return body
  const unchanged = previous.find(
    (bundle) =>
      bundle.records.length === references.length &&
      bundle.records.every((record) => references.includes(record)),
  )
  if (unchanged) return body + unchanged.written
  return `${body}\n\n${SENTINEL}\n${commentSafeJson({ version: 1, references })}\n-->\n`
}

function citedReferenceIds(body: string): Set<string> {
  const mask = maskMarkdownCode(body)
  const isImage = (index: number) => mask.charAt(index - 1) === '!' && !isEscaped(mask, index - 1)
  const links = Array.from(mask.matchAll(ANNOTATED_LINK))
    .filter(({ index }) => !isEscaped(mask, index) && !isImage(index))
    .map(([, , , id = '']) => id)
  const markers = Array.from(mask.matchAll(CITATION_MARKER))
    .filter(({ index }) => !isEscaped(mask, index))
    .flatMap(([, ids = '']) => ids.split(','))
  return new Set([...links, ...markers])
}

/** JSON whose texts cannot end the comment that holds them. */
const commentSafeJson = (value: object): string =>
  JSON.stringify(value).replace(/"(?:[^"\\]|\\.)*"/g, (string) =>
    string.replace(/[-<>]/g, (mark) => `\\u00${mark.charCodeAt(0).toString(16)}`),
  )
