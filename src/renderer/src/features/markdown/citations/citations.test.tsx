import type { MouseEvent } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { MarkdownMessage } from '../MarkdownMessage'
import { authoredSourceAction, sourceAction } from './citationActions'
import type { CitationSource } from './citationSource'
import { citationLocator, citationSourceTitle } from './citationText'

const source = (change: Partial<CitationSource> = {}): CitationSource => ({
  id: 'x',
  kind: 'loomwell_document',
  path: 'team/plan.md',
  title: 'Plan',
  content: '',
  citationIndex: 1,
  referenceId: 'planplan11',
  ...change,
})

const click = {} as MouseEvent

/** Which handler a citation calls, and with what. */
function surface(handlers: 'both' | 'wiki links' | 'none', disablePrivateWikiLinkActions = false) {
  const calls: unknown[] = []
  return {
    calls,
    citations: [source()],
    disablePrivateWikiLinkActions,
    onCitationClick:
      handlers === 'both' ? (index: number) => void calls.push(['citation', index]) : undefined,
    onWikiLinkClick:
      handlers === 'none' ? undefined : (target: string) => void calls.push(['wiki', target]),
  }
}

test.each([
  ['https://example.org/a', 'https://example.org/a'],
  ['https://example.org/?signature=x', undefined],
  ['https://user:pw@example.org/', undefined],
  ['javascript:alert(1)', undefined],
])('the address %s is put into the link %s', (url, href) => {
  expect(sourceAction(source({ url }), surface('both'))?.href).toBe(href)
  expect(authoredSourceAction(7, url, surface('both'))?.href).toBe(href)
})

test('opens a source through whatever the place where it is shown offers', () => {
  const both = surface('both')
  sourceAction(source({ citationIndex: 3 }), both)?.onClick?.(click)
  authoredSourceAction(1, '[[other.md]]', both)?.onClick?.(click)
  authoredSourceAction(7, '[[other.md|Other]]', both)?.onClick?.(click)
  expect(both.calls).toEqual([
    ['citation', 3],
    ['citation', 1],
    ['wiki', 'other.md'],
  ])

  const links = surface('wiki links')
  sourceAction(source({ absolutePath: '/space/team/plan.md' }), links)?.onClick?.(click)
  expect(links.calls).toEqual([['wiki', '/space/team/plan.md']])
  expect(sourceAction(source(), surface('none'))).toBeUndefined()
})

test('never opens private documents where others read along', () => {
  const shared = surface('both', true)
  expect(sourceAction(source({ absolutePath: '/~/plan.md' }), shared)).toBeUndefined()
  expect(authoredSourceAction(1, '[[personal/plan.md]]', shared)).toBeUndefined()
  const ownPlan = { ...shared, citations: [source({ path: 'Personal/plan.md' })] }
  expect(authoredSourceAction(1, 'A book', ownPlan)).toBeUndefined()
})

test.each([
  [{ title: ' Plan ' }, 'Plan'],
  [{ title: 'https://www.example.org/a' }, 'example.org'],
  [{ title: '', url: 'http://docs.example.org' }, 'docs.example.org'],
  [{ title: '' }, 'Source'],
])('calls the source %j "%s"', (change, title) =>
  expect(citationSourceTitle(source(change))).toBe(title),
)

test.each([
  [{ lineNumber: 3, lineEnd: 3, quote: 'q' }, 'line 3'],
  [{ lineNumber: 3, lineEnd: 5 }, 'line 3–5'],
  [{ lineNumber: 0, quote: 'q' }, 'q'],
  [{}, 'team/plan.md'],
])('finds the words of %j at "%s"', (change, place) =>
  expect(citationLocator(source(change))).toBe(place),
)

test('an answer names one record, counts several and says which are gone', () => {
  const draw = (text: string, awaitsCitations = false) =>
    renderToStaticMarkup(
      <MarkdownMessage text={text} citations={[source()]} awaitsCitations={awaitsCitations} />,
    )
  expect(draw('[cite:planplan11,planplan11]')).toContain('aria-label="Citation: Plan"')
  expect(draw('[cite:planplan11,gonegone22]')).toContain('2 references')
  expect(draw('[cite:gonegone22]')).toContain('Reference unavailable')
  expect(draw('[cite:gonegone22]', true)).toContain('aria-label="Citation"')
})
