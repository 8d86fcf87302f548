/*
 * Picks out links to Google Docs, Sheets and Drive files from an answer, and takes those that fill
 * a line of their own out of the text. googleWorkspaceAnswer walks the lines once: code is kept as
 * it is, other lines go through readHeading and readLink, and both the bare and the labelled form
 * of a link end in googleWorkspaceTarget. Links gather in a map by file id, so a file named twice
 * gives one entry, while the remaining lines are joined again as the text.
 */
import type { GoogleFile } from '@renderer/services/loomwell/integrations/googleFileTitle'

export interface GoogleWorkspaceLink {
  kind: GoogleFile['kind']
  id: string
  title?: string
  href: string
}

const ID = String.raw`([\w-]{1,200})`
/**
 * After the id there may be one of three page names, a slash and a query or fragment. The closing
 * `$` refuses anything else, so `/d/abc/edit?x=1` matches and `/d/abc/copy` does not.
 */
const END = String.raw`(?:\/(?:edit|view|preview))?\/?(?:[?#][^\s<>]*)?$`
const FORMS: readonly [GoogleFile['kind'], RegExp][] = [
  [
    'spreadsheet',
    new RegExp(String.raw`^https:\/\/docs\.google\.com\/spreadsheets\/d\/${ID}${END}`),
  ],
  ['document', new RegExp(String.raw`^https:\/\/docs\.google\.com\/document\/d\/${ID}${END}`)],
  ['file', new RegExp(String.raw`^https:\/\/drive\.google\.com\/file\/d\/${ID}${END}`)],
  [
    'file',
    new RegExp(
      String.raw`^https:\/\/drive\.google\.com\/open\?(?:[^\s<>#]*&)?id=${ID}(?:[&#][^\s<>]*)?$`,
    ),
  ],
]

/** The file that an address leads to; undefined for any other page. */
export function googleWorkspaceTarget(
  href: string,
): Pick<GoogleWorkspaceLink, 'kind' | 'id'> | undefined {
  for (const [kind, form] of FORMS) {
    const id = form.exec(href)?.[1]
    if (id) return { kind, id }
  }
  return undefined
}

/**
 * The back-reference asks for the same bold marker on both sides, with the colon inside or outside
 * it. "**Google Doc link:** X" gives the word "Doc" and the body "X".
 */
const HEADING =
  /^(\*\*|__|)google (sheets?|docs?|spreadsheet|document|drive) link(?::\1|\1:)\s*(.*)$/i

/** Announces a link, as in "Google Sheet link:". */
function readHeading(line: string) {
  const [, , word, body = ''] = HEADING.exec(line.trim()) ?? []
  if (!word) return undefined
  const kind = /^s/i.test(word) ? 'spreadsheet' : /^doc/i.test(word) ? 'document' : 'file'
  return { kind, body } as const
}

const LABELLED_LINK = /^\[([^[\]]*)\]\(<?([^\s<>]+)>?\)$/

/** Reads a text that is nothing but the link to a file. */
function readLink(text: string): GoogleWorkspaceLink | undefined {
  const [, label = '', labelled] = LABELLED_LINK.exec(text) ?? []
  // A labelled link gives its address directly; other text may be wrapped in angle brackets, which
  // are stripped before the address is matched.
  const href = labelled ?? text.replace(/^<(.*)>$/, '$1')
  const target = googleWorkspaceTarget(href)
  const title = label.trim()
  // A label that merely repeats the address is no title, so it is left undefined and a later
  // mention of the file can supply one.
  return target && { ...target, title: title && title !== href ? title : undefined, href }
}

/**
 * A Drive address doesn't tell a document from a spreadsheet, so 'file' goes with either kind.
 */
const fits = (one: GoogleFile['kind'], other: GoogleFile['kind']): boolean =>
  one === other || one === 'file' || other === 'file'

const FENCE = /^ {0,3}(`{3,}|~{3,})(.*)/

/** Takes the links out of an answer that stand on lines of their own, as they are shown as cards. */
export function googleWorkspaceAnswer(answer: string): {
  text: string
  links: GoogleWorkspaceLink[]
} {
  const links = new Map<string, GoogleWorkspaceLink>()
  if (!/https:\/\/(docs|drive)\.google\.com\//.test(answer)) return { text: answer, links: [] }
  const kept: string[] = []
  let fence = ''
  answer.split('\n').forEach((line) => {
    const [, run = '', rest = ''] = FENCE.exec(line) ?? []
    const isCode = fence !== '' || run !== '' || /^( {4}|\t)/.test(line)
    // An open fence closes at a run that starts with the opening one and has nothing but blanks
    // after it: "```" is closed by "````", but not by "~~~" or "```ts".
    if (!fence) fence = run
    else if (run.startsWith(fence) && !rest.trim()) fence = ''
    const heading = isCode ? undefined : readHeading(line)
    const link = isCode ? undefined : readLink(heading?.body ?? line.trim())
    // A heading without a body gives no link and is kept for now; dropHeading can still remove it
    // once the link below it is read.
    if (!link || (heading && !fits(heading.kind, link.kind))) return void kept.push(line)
    const known = links.get(link.id)
    // The first mention wins unless it was a plain 'file' and this one is more exact. A Drive link
    // followed by a Sheets link with the same id keeps its place in the map, but takes the kind
    // and address of the second.
    const better = known && (known.kind !== 'file' || link.kind === 'file') ? known : link
    links.set(link.id, { ...better, title: better.title ?? link.title ?? known?.title })
    if (!heading) dropHeading(kept, link)
  })
  return links.size > 0
    ? { text: kept.join('\n'), links: Array.from(links.values()) }
    : { text: answer, links: [] }
}

/** The words above a link that only said what follows. */
function dropHeading(lines: string[], { kind }: GoogleWorkspaceLink) {
  // Blank lines between heading and link are skipped. For "Intro", "Google Doc link:", "" the
  // index is 1, and cutting the length to 1 leaves "Intro" and drops the blank line too.
  const last = lines.findLastIndex((line) => line.trim())
  const heading = readHeading(lines[last] ?? '')
  if (heading && !heading.body && fits(heading.kind, kind)) lines.length = last
}
