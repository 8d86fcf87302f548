/*
 * Checks readToolChoices first against a started deployment through a signed-in session, then with
 * handmade pages that the read helper serves one after the other. The handmade ones cover how
 * several pages are joined and which lists are refused with which message.
 */
import { startDeployment } from '@shared/testing/startDeployment'
import { expect, it } from 'vitest'
import { connectAsPage, signInTo } from '../../session/testing/signIn'
import { LoomwellHttpError } from '../transport'
import { readToolChoices } from './toolChoices'

const { signal } = new AbortController()

it('joins all pages of a deployment', async () => {
  const { session } = signInTo(await startDeployment())
  const choices = await readToolChoices(connectAsPage(session), signal)
  expect(choices.connectors.map(({ label }) => label)).toEqual([
    'Carriers',
    'Help desk',
    'Stock list',
  ])
  expect(choices.email?.providers?.map(({ id }) => id)).toEqual(['gmail', 'outlook'])
  // INTEGRATION_FAMILIES has nine entries too; other keys are filtered out and repeated ones
  // refused, so there cannot be more.
  expect(choices.families).toHaveLength(9)
  expect(choices).toMatchObject({ isSupported: true, webSearch: true, analysis: true })
})

const family = { key: 'gmail', provider: 'google', connected: true, supports_write: true }
const connector = (id: string) => ({ id, label: id, available: true, reason: null })
/**
 * Ends the list unless the change sets a cursor. Without email_send_providers the providers come
 * out as null, and without email_send_available sending counts as unavailable.
 */
const page = (change: object) => ({
  supported: true,
  web_search_supported: true,
  email_send_supported: true,
  integration_families: [family],
  items: [],
  next_cursor: null,
  ...change,
})
const notFound = new LoomwellHttpError('No such endpoint', 'not_found', 404)

async function read(...pages: unknown[]) {
  const fetchLoomwellJson = async () => {
    // The last page stays in place and answers every further request. An Error among the pages is
    // thrown, like a failed request.
    const next = pages.length > 1 ? pages.shift() : pages[0]
    if (next instanceof Error) throw next
    return next
  }
  return readToolChoices({ fetchLoomwellJson }, signal)
}

it('offers only what every page offers, and nothing where there is no such list', async () => {
  // The reason stands only on the first page and has to outlast the second, which alone withdraws
  // web search.
  const first = page({ next_cursor: 'b', email_send_reason: 'Ask an admin.' })
  const second = page({ web_search_supported: false })
  expect(await read(first, second)).toMatchObject({
    webSearch: false,
    email: { isAvailable: false, reason: 'Ask an admin.' },
  })
  expect((await read(notFound)).isSupported).toBe(false)
})

// The eleven pages carry different cursors, so the limit of ten pages is met before one repeats.
// The lone page with cursor b is served twice, and the second time its cursor is already known.
it.each([
  ['a connection twice', /read safely/, page({ items: [connector('a'), connector('a')] })],
  ['a family twice', /read safely/, page({ integration_families: [family, family] })],
  ['no end', /Too many/, ...Array.from({ length: 11 }, (_, at) => page({ next_cursor: `${at}` }))],
  ['the same page again', /read safely/, page({ next_cursor: 'b' })],
  ['a page that is gone', /No such/, page({ next_cursor: 'b' }), notFound],
  [
    'pages that differ',
    /changed while listing/,
    page({ next_cursor: 'b' }),
    page({ integration_families: [] }),
  ],
])('refuses a list with %s', async (_, reason, ...pages) => {
  await expect(read(...pages)).rejects.toThrow(reason)
})
