/*
 * Renders short texts from outside to static HTML and compares what stands inside the message
 * element, by exact string or by pattern.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, it } from 'vitest'
import { ForeignMarkdown } from './ForeignMarkdown'

it.each([
  ['![a](https://a.example/a.png)', '<p></p>'],
  ['a <img src="https://a.example/a.png"> b', '<p>a  b</p>'],
  ['<div style="background: url(https://a.example/a.png)">a</div>', '<div>a</div>'],
  ['<script>alert(1)</script>', ''],
  [
    '[a](HTTPS://a.example) [b](javascript:alert(1))',
    '<p><a href="HTTPS://a.example" rel="noreferrer" target="_blank" title="HTTPS://a.example">a</a> <a href="#" rel="noreferrer" target="_blank">b</a></p>',
  ],
  ['[[~/Notes]] [x](#loomwell-wiki:~/Notes)', /^<p>\[\[~\/Notes\]\] <a href="#"/],
  ['~~a~~\n\n[b][c]\n\n[c]: https://a.example', /<del>a<\/del>.*href="https:\/\/a.example"/s],
])('draws %j from elsewhere without harm', (text, drawn) => {
  const html = renderToStaticMarkup(<ForeignMarkdown text={text} />)
  // The s flag lets the dot cross line breaks in the drawn HTML. Were the message element missing,
  // `inner` would be undefined and either expectation would fail.
  const [, inner] = /^<div class="message-content">(.*)<\/div>$/s.exec(html) ?? []
  if (typeof drawn === 'string') expect(inner).toBe(drawn)
  else expect(inner).toMatch(drawn)
})
