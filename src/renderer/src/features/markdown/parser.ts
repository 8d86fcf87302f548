import MarkdownIt from 'markdown-it'
import footnotes from 'markdown-it-footnote'
import type { Definitions } from './definitions'
import { beginsWithUnknownTag } from './dialect/knownTags'

/** Reads blocks and inline text 10 to 30 times faster than the editor's parser, which knows exact places. */
export const parser = new MarkdownIt({ html: true, linkify: true })
parser.use(footnotes)
parser.core.ruler.disable(['footnote_tail', 'replacements', 'smartquotes'], true)
parser.inline.ruler.disable(['footnote_inline'], true)

// A tag that nobody knows is text: the sanitiser would take it away.
parser.inline.ruler.before('html_inline', 'unknown_tag', (state, silent) => {
  if (state.src.charAt(state.pos) !== '<') return false
  if (!beginsWithUnknownTag(state.src.slice(state.pos), state.src)) return false
  if (!silent) state.pending += '<'
  state.pos += 1
  return true
})
const readHtmlBlock = ruleOf('html_block')
parser.block.ruler.at(
  'html_block',
  (state, startLine, endLine, silent) => {
    const start = (state.bMarks[startLine] ?? 0) + (state.tShift[startLine] ?? 0)
    const line = state.src.slice(start, state.eMarks[startLine])
    return !beginsWithUnknownTag(line, line) && readHtmlBlock(state, startLine, endLine, silent)
  },
  { alt: ['paragraph', 'reference', 'blockquote'] },
)

/** The parser names its rules, but hands them out only all at once. */
function ruleOf(name: string) {
  const { ruler } = parser.block
  const all = ruler.getRules('')
  ruler.disable(name)
  const others = ruler.getRules('')
  ruler.enable(name)
  const rule = all.find((each) => !others.includes(each))
  if (!rule) throw new Error(`The parser has no rule "${name}".`)
  return rule
}

// The sanitiser decides which addresses stay.
parser.validateLink = () => true
parser.normalizeLink = (url) => url
parser.normalizeLinkText = (url) => url

// Only what is plainly an address becomes a link: `README.md` is a file.
parser.linkify.set({ fuzzyLink: false, fuzzyEmail: true })
parser.linkify.add('ftp:', null)
parser.linkify.add('//', null)
parser.linkify.add('www.', {
  validate: (text, from) => {
    const address = /^[-\w]+(\.[-\w]+)*[^\s<]*/.exec(text.slice(from))?.[0] ?? ''
    return address.replace(/[?!.,:*_~'")]+$/, '').length
  },
  normalize: (match) => {
    match.url = `http://${match.url}`
  },
})

// The parser first looks for addresses in the raw paragraph, where the sign that ends emphasis hides one.
const findAddresses = parser.linkify.match.bind(parser.linkify)
parser.linkify.test = (text) => /@|:\/\/|www\./i.test(text)
parser.linkify.match = (text) => findAddresses(text) ?? []

interface Watching {
  /** Collects the labels that are asked for; those of footnotes begin with "^". */
  asked?: Set<string>
  /** Collects what the text itself defines. */
  defined?: Definitions
}

/** What the parser finds definitions in. */
export function environment(known: Definitions, { asked, defined }: Watching = {}) {
  const watched = <T>(all: Record<string, T>, own: Record<string, T>, kind: string) =>
    new Proxy(own, {
      get(_, label) {
        if (typeof label !== 'string') return undefined
        asked?.add(kind + label)
        return all[label] ?? own[label]
      },
    })
  return {
    references: watched(known.links, defined?.links ?? {}, ''),
    footnotes: { refs: watched(known.notes, defined?.notes ?? {}, '^'), list: [] },
  }
}
