/*
 * Checks the figures from the outside: markdown text goes through the whole message component, and
 * the resulting page is searched by class, text and style. Most cases turn on the rule that a
 * figure is built completely or not at all. The others fix computed output, such as widths, sums,
 * differences and arcs, with numbers small enough to work out by hand.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { describe, expect, it } from 'vitest'
import { MarkdownMessage } from '../MarkdownMessage'

/**
 * The static markup is parsed again into a detached element, so the queries see what a browser
 * would make of it, with entities already decoded.
 */
const draw = (text: string, renderChatBlocks = true): HTMLElement => {
  const page = document.createElement('div')
  page.innerHTML = renderToStaticMarkup(
    <MarkdownMessage text={text} renderChatBlocks={renderChatBlocks} />,
  )
  return page
}
const texts = (page: HTMLElement, selector: string): string[] =>
  [...page.querySelectorAll(selector)].map((element) => element.textContent)
const styles = (page: HTMLElement, selector: string): (string | null)[] =>
  [...page.querySelectorAll(selector)].map((element) => element.getAttribute('style'))

/**
 * The `stat` here is complete; the helpers below put their arguments in unescaped, so these must
 * be valid inside an attribute.
 */
const stat = '<stat label="Open" delta="+2" trend="up">3</stat>'
const bar = (name: string, values: string) => `<bar values="${values}">${name}</bar>`
const slice = (value: number | string) => `<slice value="${value}">S${value}</slice>`

describe('a figure that an agent wrote', () => {
  it('is drawn whole or left as text', () => {
    // Each case holds the text, a selector and how many elements it must find; 0 means that the
    // figure was refused.
    const cases: [string, string, number][] = [
      [`<statrow>${stat.repeat(4)}</statrow>`, '.cb-statrow .cb-stat', 4],
      [`<statrow>${stat.repeat(5)}</statrow>`, '.cb-stat', 0],
      [`<statrow>${stat}<stat>4</stat></statrow>`, '.cb-stat', 0],
      [stat, '.cb-statrow--single .cb-trend-up', 1],
      ['<bars><bar value="2">A</bar></bars>', '.cb-bar-row', 1],
      ['<bars><bar value="2">A</bar><bar values="1,2">B</bar></bars>', '.cb-bar-row', 0],
      [`<bars>${bar('A', '1,2,')}</bars>`, '.cb-bar-row', 0],
      ['<bars><bar value="0">A</bar></bars>', '.cb-bar-row', 0],
      ['<ratio value="3" max="x">A</ratio>', '.cb-ratio', 0],
      ['<datecard iso="2026-13-01">A</datecard>', '.cb-datecard', 0],
      ['<datecard iso="26-12-01">A</datecard>', '.cb-datecard', 0],
      ['<timeline><at when="Monday"></at></timeline>', '.cb-timeline', 0],
      [`<donut>${slice(1)}</donut>`, '.cb-donut', 0],
      [`<donut>${slice(0)}${slice(0)}</donut>`, '.cb-donut', 0],
      [`- one\n- ${stat}\n`, 'li .cb-stat', 1],
    ]
    for (const [text, selector, count] of cases) {
      // A soft check lets the remaining cases run after a failure, and the text as message tells
      // which one failed.
      expect.soft(draw(text).querySelectorAll(selector), text).toHaveLength(count)
    }
  })

  it('is text in a document', () => {
    // With chat blocks off only the content of the tag is left. "Open" and "+2" are attributes, so
    // they do not show.
    const page = draw(`<statrow>${stat}</statrow>`, false)
    expect(page.querySelector('.cb-stat')).toBeNull()
    expect(page.textContent).toBe('3')
  })

  it('shows one series without a legend, and sums up what goes beyond four', () => {
    const single = draw(
      '<bars unit=" %"><bar value="12abc">A</bar><bar value="1,200">B</bar></bars>',
    )
    expect(texts(single, '.cb-legend-item')).toEqual([])
    // The author's own spelling is shown, and the blank in the unit is kept.
    expect(texts(single, '.cb-bar-row-value')).toEqual(['12abc %', '1,200 %'])
    // "12abc" counts as 12 and "1,200" as 1200, so the first bar is 12 / 1200 = 1% wide.
    expect(styles(single, '.cb-bar-fill')).toEqual(['width:1%', 'width:100%'])

    // Six values meet five names. The fifth place is the sum, so it is called "Other" and the name
    // "e" is not used; its value is 0.1 + 0.2, shown as 0.3.
    const many = draw(`<bars title="T" series="a,b,c,d,e">${bar('A', '4,1,1,1,0.1,0.2')}</bars>`)
    expect(texts(many, '.cb-legend-item')).toEqual(['a', 'b', 'c', 'd', 'Other'])
    expect(many.querySelector('.cb-bars--dense')?.getAttribute('data-cb-truncated')).toBe('true')
    expect(texts(many, '.cb-bar-seg-value')).toEqual(['4', '1', '1', '1', '0.3'])
    // In a dense chart the values stand at the single bars, so the joined value at the end of the
    // row is absent.
    expect(texts(many, '.cb-bar-row-value')).toEqual([])
  })

  it('tells how far two values lie apart', () => {
    const rows =
      '<row from="5" to="3">A</row><row from="0.1" to="0.3">B</row><row from="1" to="1">C</row>'
    const page = draw(`<dumbbell from="May" to="June" title="T">${rows}</dumbbell>`)
    expect(texts(page, '.cb-dumbbell-scale')).toEqual(['May → June'])
    // The first sign is a true minus, not a hyphen. 0.3 - 0.1 is not exactly 0.2 in floating
    // point, so this also covers the rounding.
    expect(texts(page, '.cb-dumbbell-delta')).toEqual(['−2', '+0.2', '0'])
    // Without a `max` the largest value, 5, is the full width: 3 lies at 60% and 5 at 100%.
    expect(styles(page, '.cb-dumbbell-connector')[0]).toBe('left:60%;width:40%')
  })

  it('shows a date of the calendar in every time zone', () => {
    const page = draw(
      '<datecard iso="2026-03-07"><heading>Review</heading><subline>Room 2</subline>Bring the plug</datecard>',
    )
    // The month is named in the default locale of the machine, so "Mar" expects an English one.
    expect(texts(page, '.cb-datecard-chip-month, .cb-datecard-chip-day')).toEqual(['Mar', '7'])
    expect(texts(page, '.cb-datecard-body > *')).toEqual(['Review', 'Room 2', 'Bring the plug'])
  })

  it('knows three states of a step', () => {
    const steps = '<at when="Mon" state="done">A</at><at when="Tue" state="Done">B</at>'
    const states = [...draw(`<timeline>${steps}</timeline>`).querySelectorAll('[data-cb-state]')]
    // "Done" with a capital is not a known state and becomes `next`.
    expect(states.map((step) => step.getAttribute('data-cb-state'))).toEqual(['done', 'next'])
  })

  it('joins notes in a row to a conversation', () => {
    const note = (who: string) => `<note who="${who}" when="May">text</note>`
    const thread = draw([note('A'), note('A'), note('B')].join('\n\n'))
    expect(texts(thread, '.cb-thread .cb-note-who')).toEqual(['A · May', 'A · May', 'B · May'])
    // Only the second note follows one by the same person, so it alone has the dimmed name.
    expect(thread.querySelectorAll('.cont')).toHaveLength(1)
    // A word between two notes ends the run, and each is drawn as a note of its own.
    expect(draw(`${note('A')}\n\nand\n\n${note('B')}`).querySelectorAll('.cb-note')).toHaveLength(2)
    // The nameless note in the middle keeps the three from becoming a thread. Each is then tried
    // alone, so the two whole ones are drawn and the broken one is not.
    const broken = draw(`${note('A')}\n${note('')}\n${note('B')}`)
    expect(texts(broken, '.cb-note .cb-note-who')).toEqual(['A · May', 'B · May'])
  })

  it('draws the slices of a ring from twelve o’clock on', () => {
    // The two zeros add nothing, so four equal arcs of 25 remain. Their offsets fall by 25 each,
    // from 25 through 0, then wrap to 75 and 50.
    const page = draw(`<donut>${[1, 1, 1, 1, 0, 0].map(slice).join('')}</donut>`)
    const arcs = [...page.querySelectorAll('circle')]
    expect(arcs.map((arc) => arc.getAttribute('stroke-dasharray'))).toEqual(Array(4).fill('25 75'))
    expect(arcs.map((arc) => arc.getAttribute('stroke-dashoffset'))).toEqual([
      '25',
      '0',
      '75',
      '50',
    ])
    // The total is 10.75: 4 of it is about 37%, and the last two make 0.75, about 7%.
    const five = draw(`<donut>${[4, 3, 2, 1, '0.5', '0.25'].map(slice).join('')}</donut>`)
    expect(texts(five, '.cb-donut-legend b')).toEqual(['4', '3', '2', '1', '0.75'])
    expect(five.querySelector('svg')?.getAttribute('aria-label')).toMatch(
      /^S4 4 \(37%\), .*Other 0.75 \(7%\)\.$/,
    )
  })

  it('fills its markup with nothing but text', () => {
    // The entities decode to text that looks like tags. It must come out as the same text, with no
    // element made from it.
    const page = draw('<stat label="&lt;img src=x onerror=alert(1)&gt;">&lt;b&gt;3</stat>')
    expect(texts(page, '.cb-stat-label')).toEqual(['<img src=x onerror=alert(1)>'])
    expect(page.querySelector('img, b')).toBeNull()
  })
})
