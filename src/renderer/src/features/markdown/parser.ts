import MarkdownIt from 'markdown-it'
import footnotes from 'markdown-it-footnote'
import type { Definitions } from './definitions'

/** Reads blocks and inline text 10 to 30 times faster than the editor's parser, which knows exact places. */
export const parser = new MarkdownIt({ html: true, linkify: true })
parser.use(footnotes)
parser.core.ruler.disable(['footnote_tail', 'replacements', 'smartquotes'], true)
parser.inline.ruler.disable(['footnote_inline'], true)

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
