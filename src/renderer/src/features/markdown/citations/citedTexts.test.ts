import { expect, test } from 'vitest'
import type { CitationSource } from './citationSource'
import { isSafeCitationUrl } from './citationUrl'
import { maskMarkdownCode } from './markdownCode'
import { copyableChatText, portableLink } from './portableText'
import {
  copyableDocumentText,
  documentMarkdownBody,
  documentReferenceBundleIsCorrupt,
  documentReferenceCitations,
  preserveDocumentReferenceBundle,
} from './referenceBundle'

const WEB = {
  reference_id: 'webwebweb1',
  type: 'web_search_result',
  title: 'A <b>-- `rate`',
  url: 'https://example.org/a',
  rank: -7,
}
const PLAN = {
  reference_id: 'planplan22',
  type: 'loomwell_document',
  document: { path: 'team/Q1 (final).md', title: 'Plan [v2]' },
  locator: { quote: 'q', line_start: 3, line_end: 'x' },
}
const bundle = (references: unknown[], version: unknown = 1) =>
  `<!-- loomwell:references:v1\n${JSON.stringify({ version, references })}\n-->\n`

const source = (change: Partial<CitationSource>): CitationSource => ({
  id: 'x',
  kind: 'web_search_result',
  path: 'x',
  title: 'Title',
  content: '',
  citationIndex: 1,
  referenceId: 'webwebweb1',
  url: 'https://example.org/a',
  ...change,
})

test('a document keeps its citations in a comment that people never see', () => {
  const stored = `Text 👋 \`👋\`\n\n${bundle([WEB, PLAN])}`
  expect(documentMarkdownBody(stored)).toBe('Text 👋 `👋`')
  expect(documentReferenceCitations(stored)).toMatchObject([
    { id: 'webwebweb1', kind: 'web_search_result', title: WEB.title, url: WEB.url },
    { absolutePath: 'team/Q1 (final).md', quote: 'q', lineNumber: 3, lineEnd: undefined },
  ])
})

test.each([
  ['two bundles', `${bundle([])}\n${bundle([])}`, true],
  ['text after it', `${bundle([])}\n.`, true],
  ['a bundle within a line', `a ${bundle([])}`, true],
  ['a carriage return', bundle([]).replace('\n', '\r\n'), true],
  ['another version', bundle([], '1'), true],
  ['a repeated id', bundle([WEB, WEB]), true],
  ['a short id', bundle([{ ...WEB, reference_id: 'short' }]), true],
  ['an unknown type', bundle([{ ...WEB, type: 'x' }]), true],
  ['an address with a secret', bundle([{ ...WEB, url: 'https://a.b/?Api_Key=1' }]), true],
  ['one in fenced code only', `~~~\n${bundle([])}`, false],
  ['one in inline code only', '`<!-- loomwell:references:v1`', false],
])('reads no citations from %s', (_, markdown, isCorrupt) => {
  expect(documentMarkdownBody(markdown)).toBe(markdown)
  expect(documentReferenceBundleIsCorrupt(markdown)).toBe(isCorrupt)
})

const planLink = portableLink('planplan22', documentReferenceCitations(bundle([PLAN]))[0])

test.each([
  ['a link', `See ${planLink}.`, ['planplan22']],
  [
    'a link as older versions wrote it',
    planLink.replace('%28', '(').replace('%29', ')'),
    ['planplan22'],
  ],
  ['markers', 'See [cite:planplan22,webwebweb1].', ['webwebweb1', 'planplan22']],
  ['a link after an escaped backslash', `\\\\${planLink}`, ['planplan22']],
  ['nothing that counts', `!${planLink} \\${planLink} \`${planLink}\` \\[cite:webwebweb1]`, []],
])('saving keeps the records cited by %s', (_, edited, ids) => {
  const saved = preserveDocumentReferenceBundle(edited, `Before\n\n${bundle([WEB, PLAN])}`)
  expect(documentReferenceCitations(saved).map(({ id }) => id)).toEqual(ids)
  expect(documentMarkdownBody(saved)).toBe(edited)
})

test('saved records stay whole and cannot end their comment', () => {
  const saved = preserveDocumentReferenceBundle('[cite:webwebweb1]', bundle([WEB, PLAN]))
  expect(saved).toContain('A \\u003cb\\u003e\\u002d\\u002d `rate`')
  expect(saved).toContain(':-7')
  expect(documentReferenceCitations(saved)[0]?.title).toBe(WEB.title)
  expect(preserveDocumentReferenceBundle('New', 'No bundle')).toBe('New')
})

test('records that are all still cited stay as they were written', () => {
  const stored = `One [cite:webwebweb1]\n\n\n${bundle([WEB])}`
  const edited = documentMarkdownBody(stored).replace('One', 'Two')
  expect(preserveDocumentReferenceBundle(edited, stored)).toBe(stored.replace('One', 'Two'))
})

test.each([
  [source({}), '[Title](<https://example.org/a>)'],
  [
    source({ title: 'A `rate` [b]' }),
    String.raw`[A ` + '`rate`' + String.raw` \[b\]](<https://example.org/a>)`,
  ],
  [source({ title: '' }), '[Source](<https://example.org/a>)'],
  [source({ title: 'a\nb' }), 'Reference unavailable'],
  [source({ url: 'https://example.org/a b' }), 'Reference unavailable'],
  [
    source({ kind: 'loomwell_document', path: 'a/b (c).md', title: 'B [c]' }),
    '[[/a/b (c).md|B [c]]]',
  ],
  [source({ kind: 'loomwell_document', path: 'a|b.md' }), 'Reference unavailable'],
])('copies the citation %j as %s', (cited, copy) =>
  expect(copyableChatText('👋 `👋` [cite:webwebweb1].', [cited])).toBe(`👋 \`👋\` ${copy}.`),
)

test('a copied table keeps its cells', () => {
  const page = source({ title: 'Prices | Example' })
  const plan = source({ kind: 'loomwell_document', path: 'a.md', referenceId: 'planplan22' })
  expect(copyableChatText('| 1 [cite:webwebweb1] | [cite:planplan22] |', [page, plan])).toBe(
    String.raw`| 1 [Prices \| Example](<https://example.org/a>) | [[/a.md\|Title]] |`,
  )
})

test('copies only markers that count', () => {
  const text = '\\[cite:webwebweb1] `[cite:webwebweb1]` [a](/x[cite:webwebweb1])'
  expect(copyableChatText(text, [source({})])).toBe(text)
  expect(copyableChatText('[cite:webwebweb1,planplan22,webwebweb1]', [source({})])).toBe(
    '[Title](<https://example.org/a>) Reference unavailable',
  )
  expect(copyableDocumentText(`See ${planLink}\n\n${bundle([PLAN])}`)).toBe(
    'See [[/team/Q1 (final).md|Plan [v2]]]',
  )
})

test('masks code and nothing else', () => {
  const markdown = 'a `b` ``c ` d`` ` e\n  ~~~ts\n```\n~~~~ x\nf\n``` \n`g'
  expect(maskMarkdownCode(markdown)).toBe(
    `a ${' '.repeat(3)} ${' '.repeat(9)} \` e\n${' '.repeat(7)}\n   \n      \nf\n    \n  `,
  )
})

test.each([
  ['https://example.org/?page=1', true],
  ['http://example.org', true],
  ['https://user@example.org/', false],
  ['https://:pw@example.org/', false],
  ['https://example.org/?a=1&%73ig=x', false],
  ['javascript:alert(1)', false],
  ['//example.org', false],
  ['', false],
])('may open the citation %j: %s', (url, isSafe) => expect(isSafeCitationUrl(url)).toBe(isSafe))
