import type { Link } from 'mdast'
import { fromMarkdown } from 'mdast-util-from-markdown'
import { gfmAutolinkLiteralFromMarkdown } from 'mdast-util-gfm-autolink-literal'
import { gfm } from 'micromark-extension-gfm'

/** Whatever else a sign could mean in Markdown. */
const disable = {
  null: [
    'attention',
    'autolink',
    'blockQuote',
    'characterEscape',
    'characterReference',
    'codeFenced',
    'codeIndented',
    'codeText',
    'definition',
    'hardBreakEscape',
    'headingAtx',
    'htmlFlow',
    'htmlText',
    'labelStartImage',
    'labelStartLink',
    'list',
    'setextUnderline',
    'strikethrough',
    'thematicBreak',
  ],
}

const OPTIONS = {
  extensions: [gfm(), { disable }],
  mdastExtensions: [{ ...gfmAutolinkLiteralFromMarkdown(), transforms: [] }],
}

export interface BareAddress {
  start: number
  end: number
  href: string
}

/** What Markdown takes for a link although nothing marks it as one. */
export function bareAddressesIn(word: string): BareAddress[] {
  if (!/:\/\/|www\.|@/i.test(word)) return []
  const [paragraph] = fromMarkdown(word, OPTIONS).children
  if (paragraph?.type !== 'paragraph') return []
  return paragraph.children
    .filter((child): child is Link => child.type === 'link')
    .map(({ url, position }) => ({
      start: position?.start.offset ?? 0,
      end: position?.end.offset ?? 0,
      href: url,
    }))
}
