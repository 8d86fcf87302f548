import { CHAT_BLOCK_TAGS } from '../sanitizeSchemas'

/** Every element of HTML, also those of old. */
const HTML = `a abbr acronym address applet area article aside audio b base basefont bdi bdo bgsound big blink
blockquote body br button canvas caption center cite code col colgroup command content data datalist dd del
details dfn dialog dir div dl dt element em embed fieldset figcaption figure font footer form frame frameset
h1 h2 h3 h4 h5 h6 head header hgroup hr html i iframe image img input ins isindex kbd keygen label legend li
link listing main map mark marquee math menu menuitem meta meter multicol nav nextid nobr noembed noframes
noscript object ol optgroup option output p param picture plaintext pre progress q rb rbc rp rt rtc ruby s samp
script search section select shadow slot small source spacer span strike strong style sub summary sup svg table
tbody td template textarea tfoot th thead time title tr track tt u ul var video wbr xmp`

const KNOWN = new Set([...HTML.split(/\s+/), ...CHAT_BLOCK_TAGS])

/** Drawings and formulas have elements of their own. */
const HAS_OWN_ELEMENTS = /<(?:svg|math)\b/i

const TAG = /<\/?([a-z][\w-]*)(?=[\s/>])/gi

/** `<Button>` is a name in a program: people write HTML in small letters, or all in capitals. */
const isKnown = (name: string): boolean =>
  KNOWN.has(name.toLowerCase()) && (name === name.toLowerCase() || name === name.toUpperCase())

/** Whether a text begins with a tag that neither HTML nor our figures know, such as `<your-name>`. */
export function beginsWithUnknownTag(text: string, around: string): boolean {
  const name = /^<\/?([a-z][\w-]*)(?=[\s/>])/i.exec(text)?.[1]
  return name !== undefined && !isKnown(name) && !HAS_OWN_ELEMENTS.test(around)
}

/** Makes text of the unknown tags within HTML. */
export const withUnknownTagsAsText = (html: string): string =>
  HAS_OWN_ELEMENTS.test(html)
    ? html
    : html.replace(TAG, (tag, name: string) => (isKnown(name) ? tag : `&lt;${tag.slice(1)}`))
