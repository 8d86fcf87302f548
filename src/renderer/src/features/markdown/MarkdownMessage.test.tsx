/*
 * Checks the HTML that `MarkdownMessage` draws for whole texts, for what surrounds the text
 * proper, and for an answer still arriving. `draw` renders to static markup without the outer
 * element, and small builders write the links and numbers expected in it. Clicks, counted elements
 * and changes from one render to the next need a live document, so those tests use `render` and
 * `rerender`.
 */
import { fireEvent, render } from '@testing-library/react'
import { renderToStaticMarkup } from 'react-dom/server'
import { describe, expect, it, vi } from 'vitest'
import { MarkdownMessage, type MarkdownMessageProps } from './MarkdownMessage'

/**
 * Without a handler a wiki link is only its words, so `draw` passes this one unless a test
 * overrides it.
 */
const ignore = () => undefined

/** The drawn text, without the element around it. */
function draw(text: string, props: Partial<MarkdownMessageProps> = {}): string {
  const html = renderToStaticMarkup(
    <MarkdownMessage text={text} onWikiLinkClick={ignore} {...props} />,
  )
  // HTML with another outer element comes back whole, so that a failing comparison shows it.
  return /^<div class="message-content">(.*)<\/div>$/s.exec(html)?.[1] ?? html
}

const link = (href: string, text: string) =>
  `<a href="${href}" rel="noreferrer" target="_blank" title="${href}">${text}</a>`
/**
 * A refused address becomes `#`, and such a link has no title.
 */
const deadLink = (text: string) => `<a href="#" rel="noreferrer" target="_blank">${text}</a>`
const wikiLink = (target: string, label: string) =>
  `<button type="button" class="wiki-link" title="${target}">${label}</button>`
const number = (index: number) =>
  `<span class="citation-link citation-link--static">${index}</span>`
/**
 * Only 1, 2 and 3 have a source. Numbers such as 2024 have none and must stay as written.
 */
const citations = [1, 2, 3].map((citationIndex) => ({
  id: `${citationIndex}`,
  kind: 'unknown' as const,
  path: '',
  title: '',
  content: '',
  citationIndex,
}))
/**
 * What a well-formed reference draws when the text comes without citations.
 */
const unavailable = '<span class="citation-reference-unavailable">Reference unavailable</span>'

describe('the dialect', () => {
  it.each<[string, string]>([
    // Links
    ['[a](https://a.example)', link('https://a.example', 'a')],
    [
      '[a](javascript:alert(1)) [b](file:///etc) [c](../x.md)',
      `${deadLink('a')} ${deadLink('b')} ${deadLink('c')}`,
    ],
    ['[[workspace/A b.md|A]]', wikiLink('workspace/A b.md', 'A')],
    ['[[~/Notes]]', wikiLink('~/Notes', 'Personal/Notes')],
    ['[[workspace/A (1.md|A]]', wikiLink('workspace/A (1.md', 'A')],
    ['[[workspace/a]b.md|A]]', wikiLink('workspace/a]b.md', 'A')],
    ['[[ |A]] [1]', `[[ |A]] ${number(1)}`],
    ['`[[a]] [1]`', '<code>[[a]] [1]</code>'],
    // Numbers
    ['[1, 2, 1] [Citation: 3]', `${number(1)}${number(2)} ${number(3)}`],
    ['[0] a[4] [2024]', '[0] a[4] [2024]'],
    ['[see [1]](https://a.example)', link('https://a.example', 'see [1]')],
    ['_a@b.example_', `<em>${link('mailto:a@b.example', 'a@b.example')}</em>`],
    // Dashes
    ['P2 -- word--word --json a---b `x--y`', 'P2 — word—word --json a---b <code>x--y</code>'],
    ['[a--b](https://a.example)', link('https://a.example', 'a--b')],
    // What an author's HTML may do
    ['a<script>alert(1)</script>b', 'ab'],
    ['<span style="color:red" onclick="x()">a</span>', '<span style="color:red">a</span>'],
    ['a <statrow>3</statrow>', 'a 3'],
    // Tags that nobody knows
    ['Hello <your-name>, a Promise<string>!', 'Hello &lt;your-name&gt;, a Promise&lt;string&gt;!'],
    ['<path> **b**</path>', '&lt;path&gt; <strong>b</strong>&lt;/path&gt;'],
    ['<Button>\n**b** <b>c</b>', '&lt;Button&gt;\n<strong>b</strong> <b>c</b>'],
    ['<svg><path d="M0"/></svg>a', 'a'],
  ])('draws %s', (text, html) => {
    // Each row is expected within one paragraph, so a text that makes any other block needs a test
    // of its own.
    expect(draw(text, { citations })).toBe(`<p>${html}</p>`)
  })

  // Here the tag is part of a block of HTML, not of a paragraph's inline text.
  it('escapes a tag that nobody knows within HTML, too', () => {
    expect(draw('<div>\n<your-name>\n</div>')).toBe('<div>\n&lt;your-name&gt;\n</div>')
  })

  // The tags are never closed, so each would nest in the one before, 4,000 deep, where recursion
  // could exhaust the stack. The pattern wants the last tag as visible text before `end`: the
  // message is shown as written.
  it.each(['<div>', '<b>', '<div>\n\n'])('draws a text that is thousands of %j deep', (tag) => {
    const { container } = render(<MarkdownMessage text={`${tag.repeat(4000)}end`} />)
    expect(container.textContent).toMatch(/<(div|b)>\s*end$/)
  })

  // Input like this can cost a Markdown parser far more than linear time. Nothing in it may be
  // taken for markup; the whole text has to stand in one paragraph.
  it.each([
    ['open links', '['.repeat(200_000)],
    ['emphasis in emphasis', `${'*'.repeat(12_000)}a${'*'.repeat(12_000)}`],
  ])('shows every letter of a text of nothing but %s, without a pause', (_, text) => {
    expect(draw(text)).toContain(`<p>${text}</p>`)
  })

  it.each<[text: string, words: string, images: number]>([
    [
      'See [the box](https://a.example/b.png), and [this](https://a.example).',
      'See the box, and this.',
      1,
    ],
    ['- Box: [front](https://a.example/f.png)\n- [back](https://a.example/b.png)', 'Box: front', 2],
    ['[the box](https://a.example/b.png)', '', 1],
    ['`[the box](~/the box.png)`', '[the box](~/the box.png)', 0],
  ])('keeps the words of links to images in %j', (text, words, images) => {
    const { container } = render(<MarkdownMessage text={text} renderImageLinks />)
    // A link within a sentence or behind a label keeps its words beside the image. One that stands
    // alone leaves none, and one in code makes no image at all.
    expect(container.textContent?.trim()).toBe(words)
    expect(container.querySelectorAll('img')).toHaveLength(images)
  })

  // The same string goes through fenced, indented and inline code and a block of HTML. Inline code
  // turns its line break into a space, as Markdown has it.
  it('leaves wiki links in code and HTML as they were written', () => {
    const written = '[[~/a (1).md]] [[b|[B]]'
    expect(draw(`~~~\n${written}\n~~~`)).toBe(`<pre><code>${written}\n</code></pre>`)
    expect(draw(`    ${written}`)).toBe(`<pre><code>${written}\n</code></pre>`)
    expect(draw(`\`one\n${written}\``)).toBe(`<p><code>one ${written}</code></p>`)
    expect(draw(`<div>${written}</div>`)).toBe(`<div>${written}</div>`)
  })

  // The exception to the test above: the cells of an HTML table are read for the dialect, while
  // code within a cell stays as written.
  it('reads links and citations in a table of HTML, which the editor makes of one with wide columns', () => {
    const cells = '<tr><td>([[workspace/a|A]]) [1]</td><td><code>[[b]]</code></td></tr>'
    expect(draw(`<table>\n${cells}\n</table>`, { citations })).toContain(
      `<td>(${wikiLink('workspace/a', 'A')}) ${number(1)}</td><td><code>[[b]]</code></td>`,
    )
  })

  // Only a space between two citations joins them; a comma keeps them apart. The third text names
  // three ids, one of them twice, and counts two references. `short` hasn't the ten characters of
  // an id, so it stays text.
  it('joins the records that a document cites side by side', () => {
    const cite = (id: string) => `[A](#loomwell-wiki:a "loomwell:cite:v1:${id}")`
    const [one, two] = [cite('a1b2c3d4e5'), cite('b1b2c3d4e5')]
    expect(draw(`${one} ${two}`)).toContain('2 references')
    expect(draw(`${one}, ${two}`)).toBe(`<p>${unavailable}, ${unavailable}</p>`)
    expect(draw('[cite:a1b2c3d4e5,b1b2c3d4e5,a1b2c3d4e5]')).toContain('2 references')
    expect(draw('[cite:short]')).toBe('<p>[cite:short]</p>')
  })

  it('opens nothing where a link leads nowhere', () => {
    const text = '[a](./a.md) [b](https://b.example)'
    const { container, getByText } = render(<MarkdownMessage text={text} />)
    const opened: string[] = []
    // `PlainLink` has already cancelled the click on a dead link when this listener runs, so what
    // isn't cancelled would have opened. The listener then cancels that as well, to keep the test
    // on its page. An anchor as a string is its full address, hence the slash at the end.
    container.addEventListener('click', (event) => {
      if (!event.defaultPrevented) opened.push(String(event.target))
      event.preventDefault()
    })
    for (const name of ['a', 'b']) fireEvent.click(getByText(name))
    expect(opened).toEqual(['https://b.example/'])
  })

  // A single line break stays one in a paragraph, but becomes `<br/>` in a quote, even within a
  // list there.
  it('breaks lines in quotes', () => {
    expect(draw('a\nb')).toBe('<p>a\nb</p>')
    expect(draw('> - a\n>   b')).toContain('a<br/>\nb')
  })

  // `~/x` and `personal/x` both lie in the private root and keep only their labels, while
  // `workspace/a` is still a button.
  it('gives wiki links no action where nobody may follow them', () => {
    expect(draw('[[workspace/a|A]]', { onWikiLinkClick: undefined })).toBe('<p>A</p>')
    const text = '[[~/x]] [[personal/x|B]] [[workspace/a|A]]'
    expect(draw(text, { disablePrivateWikiLinkActions: true })).toBe(
      `<p>Personal/x B ${wikiLink('workspace/a', 'A')}</p>`,
    )
  })
})

describe('what stands around the text', () => {
  // The mark has to go before blocks are read, or `#` and `-` would not stand at the start of the
  // line. `preserveSourceText` doesn't keep it either.
  it('leaves out a byte-order mark', () => {
    expect(draw('\uFEFF# Plan')).toBe('<h1>Plan</h1>')
    expect(draw('\uFEFF- a', { preserveSourceText: true })).toBe('<ul dir="auto"><li>a</li></ul>')
  })

  // `words` is no key with a value, so the first dashes are read as a rule and the second ones
  // make a heading of the line above. With `preserveSourceText`, even real front matter stays.
  it('takes front matter out, if it is any', () => {
    expect(draw('\uFEFF---\r\ntitle: x\r\n---\r\na')).toBe('<p>a</p>')
    expect(draw('---\nwords\n---\na')).toBe('<hr/><h2>words</h2><p>a</p>')
    expect(draw('---\ntitle: x\n---\na', { preserveSourceText: true })).toContain('title: x')
  })

  // The last line continues the second entry, so the list counts two sources, not three.
  const source = '[1] One — [[workspace/A.md]]\n[2] Two: https://a.example\nand more'
  it.each([
    [`a\n\n---\n**Sources:**\n${source}\n\nb`, '<p>a</p><p>b</p>', 2],
    [`a\n## Sources\n\n${source}\n## Next`, '<p>a</p><h2>Next</h2>', 2],
    [`a\n\`\`\`sources\n${source}\n\`\`\`\nb`, '<p>a</p><p>b</p>', 2],
    ['Sources: [1] One\nb', '', 1],
    ['## Sources\n\nNone yet.', '<h2>Sources</h2><p>None yet.</p>', 0],
    ['```\nSources:\n[1] One\n```', '<pre><code>Sources:\n[1] One\n</code></pre>', 0],
  ])('puts a list of sources below the text: %j', (text, body, count) => {
    // Cuts at the opening tag of the source list, so `shown` is the body alone. Without a list
    // there is one piece, and `list` is undefined.
    const [shown, list] = draw(text).split(/<(?:details|div)\b[^>]*authored-source-content/)
    expect(shown).toBe(body)
    expect(list?.includes(`Sources ${count}`) ?? false).toBe(count > 0)
  })
})

describe('an answer that is still coming', () => {
  const text = `# Plan\n\n- one\n- two [[workspace/a.md|A]]\n\n${'More words. '.repeat(50)}\n\nThe [end](https://a.example)`

  it('shows no halves, and is not drawn again when the stored answer takes its place', () => {
    // Takes off `//a.example)`, so the streamed text stops in the middle of the address, at
    // `[end](https:`.
    const cut = text.length - 12
    const streamed = { settled: text.slice(0, 300), end: text.slice(300, cut) }
    const { container, rerender } = render(<MarkdownMessage text={streamed} />)
    expect(container.querySelector('p:last-child')?.textContent).toBe('The')
    const before = container.querySelectorAll('h1, li, p')
    rerender(<MarkdownMessage text={text} />)
    expect(container.querySelector('a')?.textContent).toBe('end')
    // The last paragraph has grown from `The` to `The end`. `before` holds the elements
    // themselves, so it can match only if that paragraph was updated in place.
    expect([...container.querySelectorAll('h1, li, p')]).toEqual([...before])
  })

  // Stars with spaces on both sides can't open or close emphasis, so those in `2 ** 3` are shown.
  // A possible table row is held back until the line below it decides: `b` rules a table out,
  // while a begun `--` leaves it open. In code a bar is only text.
  it.each([
    ['**The date ho', '<p><strong>The date ho</strong></p>'],
    ['So **', '<p>So</p>'],
    ['**a** 2 ** 3', '<p><strong>a</strong> 2 ** 3</p>'],
    ['a\n\n| What | Wh', '<p>a</p>'],
    ['a\n\n| What | Who |\n| --', '<p>a</p>'],
    ['a\n| no table\nb', '<p>a\n| no table\nb</p>'],
    ['```\n| a', '<pre><code>| a\n</code></pre>'],
  ])('shows no marks whose other half is still to come: %j', (end, html) => {
    const { container } = render(<MarkdownMessage text={{ settled: '', end }} />)
    expect(container.querySelector('.message-content')?.innerHTML).toBe(html)
  })

  // While the fence is open, the code stands there as text. The closing fence makes the `pre` give
  // way to the diagram.
  it('shows a diagram only once it is whole', () => {
    const { container, rerender } = render(
      <MarkdownMessage text={{ settled: '', end: '```mermaid\nflowchart LR\n  A --> B' }} />,
    )
    expect(container.querySelector('pre')?.textContent).toContain('A --> B')
    rerender(<MarkdownMessage text={'```mermaid\nflowchart LR\n  A --> B\n```'} />)
    expect(container.querySelector('pre')).toBeNull()
  })

  // The button's callback looks the handler up at the time of the click. Had it kept the one from
  // the first render, `first` would be called here.
  it('calls the newest handler without drawing anything for it', () => {
    const [first, second] = [vi.fn(), vi.fn()]
    const { getByRole, rerender } = render(<MarkdownMessage text={text} onWikiLinkClick={first} />)
    rerender(<MarkdownMessage text={text} onWikiLinkClick={second} />)
    fireEvent.click(getByRole('button', { name: 'A' }))
    expect(first).not.toHaveBeenCalled()
    expect(second).toHaveBeenCalledWith('workspace/a.md', expect.anything())
  })
})
