import { SHOWN_IMAGE_EXTENSIONS } from '@shared/knowledge/fileExtensions'
import { parseWikiLinkContent } from '@shared/knowledge/wikiLinks'
import { wikiLinkUrl } from '../dialect/links'

/** A line break is "\n", "\r\n" or "\r"; the last one may be half of a "\r\n". */
export const LINE_BREAK = /\r\n|\n|\r(?=[^\n])/

export interface TextOptions {
  /** Shows the text as it was written: front matter and a list of sources stay in it. */
  preserveSourceText?: boolean
  /** Repairs the addresses of images that hold blanks. */
  renderImageLinks?: boolean
}

/**
 * Where a reader of lines stands. A growing text and a whole one are read the same way, so they end alike.
 */
export interface TextReader {
  /** Lines that the next ones decide about: they may begin or end the list of sources. */
  held: string[]
  list: 'ahead' | 'lines' | 'fence' | 'over'
  /** The lines of the list of sources. */
  sources: string[]
  isFenced: boolean
  /** Whether the text began as front matter does, and has had a key since. */
  frontMatter: 'start' | 'open' | 'keys' | 'over'
  /** The front matter has ended with this line: all lines until here go. */
  droppedFrontMatter: boolean
  repairsImages: boolean
}

export const newReader = (options: TextOptions): TextReader => ({
  held: [],
  list: options.preserveSourceText ? 'over' : 'ahead',
  sources: [],
  isFenced: false,
  frontMatter: options.preserveSourceText ? 'over' : 'start',
  droppedFrontMatter: false,
  repairsImages: options.renderImageLinks ?? false,
})

export const copyReader = (reader: TextReader): TextReader => ({
  ...reader,
  held: [...reader.held],
  sources: [...reader.sources],
})

const RULE = /^(-{3,}|\*{3,}|_{3,})$/
const ENTRY = /^\[\d+\]\s+\S/
const KEY = /^[A-Za-z_][\w.-]*\s*:/
const SOURCES_HEADING = /^#{1,6}\s+sources\s*:?$/i
const SOURCES_MARKER = /^sources\s*:\s*(.*)$/i
const HEADING = /^#{1,6}\s/

const isFence = (line: string): boolean => line.startsWith('```')
const isGap = (line: string): boolean => !line || RULE.test(line)

/** What follows "Sources:" on its own line, which may be bold; undefined on any other line. */
function afterMarker(line: string): string | undefined {
  const plain = /^(\*\*|__)(.*)\1$/.exec(line)?.[2] ?? line
  return SOURCES_MARKER.exec(plain)?.[1]
}
const beginsSources = (line: string): boolean =>
  SOURCES_HEADING.test(line) || afterMarker(line) !== undefined

/** Takes the next line, and adds to `body` the lines that belong there for good. */
export function readLine(reader: TextReader, written: string, body: string[]): void {
  // A byte-order mark would make text of the signs behind it.
  const line = written.replace(/^\uFEFF/, '')
  const text = line.trim()
  if (reader.frontMatter !== 'over' && endsFrontMatter(reader, text)) {
    body.length = 0
    return
  }
  if (reader.list === 'fence') {
    if (isFence(text)) endSources(reader, body)
    else reader.sources.push(line)
  } else if (reader.list === 'lines') {
    readSourceLine(reader, line, body)
  } else {
    readBodyLine(reader, line, body)
  }
}

function endsFrontMatter(reader: TextReader, text: string): boolean {
  if (reader.frontMatter === 'start') {
    reader.frontMatter = text === '---' ? 'open' : 'over'
  } else if (text !== '---') {
    if (KEY.test(text)) reader.frontMatter = 'keys'
  } else if (reader.frontMatter === 'keys') {
    Object.assign(reader, newReader({ renderImageLinks: reader.repairsImages }), {
      frontMatter: 'over',
      droppedFrontMatter: true,
    })
    return true
  } else {
    reader.frontMatter = 'over'
  }
  return false
}

function readBodyLine(reader: TextReader, line: string, body: string[]): void {
  const text = line.trim()
  if (isFence(text)) {
    const isList = !reader.isFenced && text.slice(3).trim().toLowerCase() === 'sources'
    if (isList && reader.list === 'ahead')
      return beginSources(reader, reader.held.length, 'fence', body)
    release(reader, body)
    body.push(line)
    reader.isFenced = !reader.isFenced
    return
  }
  if (reader.isFenced) {
    body.push(line)
    return
  }
  if (reader.list === 'ahead' && mayBeSources(reader, line, text, body)) return
  release(reader, body)
  body.push(rewriteLine(reader, line))
}

/** Whether the line is part of a list of sources, or of what may become one. */
function mayBeSources(reader: TextReader, line: string, text: string, body: string[]): boolean {
  const start = reader.held.findIndex((held) => beginsSources(held.trim()))
  if (start >= 0 && ENTRY.test(text)) {
    const between = reader.held.slice(start + 1)
    beginSources(reader, start, 'lines', body)
    reader.sources.push(...between, line)
    return true
  }
  if (start >= 0 && isGap(text)) {
    reader.held.push(line)
    return true
  }
  const rest = afterMarker(text)
  if (rest !== undefined && ENTRY.test(rest)) {
    beginSources(reader, reader.held.length, 'lines', body)
    reader.sources.push(rest)
    return true
  }
  if (beginsSources(text) && isGap(rest ?? '')) {
    // A rule directly above goes with the list.
    const rule = reader.held.at(-1)
    const isRule = rule !== undefined && RULE.test(rule.trim())
    release(reader, body, isRule ? reader.held.length - 1 : undefined)
    reader.held.push(line)
    return true
  }
  if (!RULE.test(text)) return false
  release(reader, body)
  reader.held.push(line)
  return true
}

function beginSources(
  reader: TextReader,
  at: number,
  list: 'lines' | 'fence',
  body: string[],
): void {
  const above = reader.held[at - 1]
  release(reader, body, above !== undefined && RULE.test(above.trim()) ? at - 1 : at)
  reader.held = []
  reader.list = list
}

/** A line right below an entry continues it; after a gap, a heading or a fence the text goes on. */
function readSourceLine(reader: TextReader, line: string, body: string[]): void {
  const text = line.trim()
  if (isGap(text)) {
    reader.held.push(line)
  } else if (ENTRY.test(text)) {
    reader.held = []
    reader.sources.push(line)
  } else if (reader.held.length > 0 || HEADING.test(text) || isFence(text)) {
    endSources(reader, body)
    readBodyLine(reader, line, body)
  } else {
    reader.sources.push(line)
  }
}

function endSources(reader: TextReader, body: string[]): void {
  reader.list = 'over'
  // What stood above the list and what follows it were never one paragraph.
  body.push('')
  release(reader, body)
}

function release(reader: TextReader, body: string[], end = reader.held.length): void {
  body.push(...reader.held.splice(0, end).map((line) => rewriteLine(reader, line)))
}

/** What the lines held so far would be, were the text to end here. */
export const heldLines = (reader: TextReader): string[] =>
  reader.list === 'lines' ? [] : reader.held.map((line) => rewriteLine(reader, line))

const CODE = /(`+)(?!`)[^]*?[^`]\1(?!`)/
const WIKI_LINK = /\[\[((?:(?!\[\[)[^\]])*)\]\]/
const SPACED_IMAGE = new RegExp(
  String.raw`\]\(((?:~|workspace|skills)\/(?:[^()\n]|\([^()\n]*\))*?\.(?:${SHOWN_IMAGE_EXTENSIONS.join('|')}))\)`,
)
/** Whatever comes first: nothing in code is changed. */
const REWRITTEN = new RegExp(
  [CODE, WIKI_LINK, SPACED_IMAGE].map(({ source }) => source).join('|'),
  'gi',
)

/** Makes a line outside code ready for the parser, which knows neither wiki links nor blanks in addresses. */
function rewriteLine({ repairsImages }: TextReader, line: string): string {
  if (!line.includes('[[') && !(repairsImages && line.includes(']('))) return line
  return line.replace(REWRITTEN, (all, _, content?: string, image?: string) => {
    if (image !== undefined) return repairsImages && /\s/.test(image) ? `](<${image}>)` : all
    const link = content === undefined ? null : parseWikiLinkContent(content)
    if (!link) return all
    return `[${link.label.replace(/[\\[\]]/g, '\\$&')}](${wikiLinkUrl(link.target)})`
  })
}
