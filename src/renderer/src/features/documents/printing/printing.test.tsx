import { expect, it } from 'vitest'
import { extractPrintableMarkup } from './printableMarkup'
import { buildPrintDocument } from './printPage'

const PICTURE = 'data:image/png;base64,AAAA'

it.each([
  ['<p onclick="x()">a</p>', '<p>a</p>'],
  ['<script>x()</script><iframe></iframe><base href="b">a', 'a'],
  ['<a href=" java\nSCRIPT:x()">a</a>', '<a>a</a>'],
  [`<img src="${PICTURE}">`, `<img src="${PICTURE}">`],
  [`<a href="${PICTURE}">a</a>`, '<a>a</a>'],
  ['<img src="data:text/html,a">', '<img>'],
  // Other readers take what stands in these for text, or for elements that live.
  ['<noscript><p title="</noscript><img src=a onerror=x()>"></p></noscript>b', 'b'],
  [
    '<div><template shadowrootmode="open"><img src="a" onerror="x()"></template>b</div>',
    '<div>b</div>',
  ],
])('prints of "%s" only what cannot act', (stored, printed) => {
  expect(extractPrintableMarkup(stored)).toBe(printed)
})

it('keeps the styles of a whole page, and lets its tables take the width of the paper', () => {
  const wrap = (depth: number, inner: string): string =>
    depth === 0 ? inner : wrap(depth - 1, `<div style="width: 900px;">${inner}</div>`)
  const table =
    '<table width="900"><tbody><tr><td style="color: red; width: 9px;">a</td></tr></tbody></table>'
  const printed = extractPrintableMarkup(
    `<!DOCTYPE html><html><head><style>p { color: red }</style><title>t</title></head><body>${wrap(5, table)}</body></html>`,
  )
  expect(printed).toMatch(/^<style>p \{ color: red \}<\/style>\n<div style="width: 900px;">/)
  expect(printed.match(/900|9px/g)).toHaveLength(1)
  expect(printed).toContain('color: red;')
})

it('cannot be given markup by a title', () => {
  expect(buildPrintDocument('<p>a</p>', `</title><b>'"&`)).toContain(
    '<title>&lt;/title&gt;&lt;b&gt;&#39;&quot;&amp;</title>',
  )
  expect(buildPrintDocument('', '  ')).toContain('<title>Document</title>')
})
