/*
 * Runs the memory history and the path matcher without a browser. The first two tests each walk
 * one list of visits, so every expectation there depends on the moves before it; the tables check
 * single addresses.
 */
import { expect, it } from 'vitest'
import { matchPath } from './matchPath'
import { createMemoryHistory } from './pageHistory'

it('goes back to what a page was, and forward until another one is visited', () => {
  const { store, navigate } = createMemoryHistory('/inbox')
  const address = () => store.getState().pathname + store.getState().search
  const inbox = store.getState()
  navigate('/workflows', { state: { from: 'inbox' } })
  navigate('/workflows?status=active', { replace: true })
  expect(address()).toBe('/workflows?status=active')
  navigate(-1)
  expect(store.getState()).toBe(inbox)
  navigate(-1)
  expect(store.getState()).toBe(inbox)
  navigate(1)
  expect(address()).toBe('/workflows?status=active')
  navigate(-1)
  navigate('/agents')
  navigate(1)
  expect(address()).toBe('/agents')
  // Going to the current address replaces its visit by default, so one step back ends at the inbox
  // and not at /agents again.
  navigate('/agents')
  navigate(-1)
  expect(store.getState()).toBe(inbox)
})

it('visits what lies behind settings once they are closed, unless people have gone elsewhere', () => {
  const { store, navigate, page } = createMemoryHistory('/workflows/old')
  const addresses = () => [store, page.store].map((each) => each.getState().pathname)
  const openSettings = () =>
    navigate('/settings', { state: { settingsReturnKey: store.getState().key } })
  openSettings()
  page.navigate('/workflows', { replace: true })
  navigate('/workflows/new', { behindSettings: true })
  expect(addresses()).toEqual(['/settings', '/workflows/new'])
  // Replays both waiting moves in order: /workflows takes the place of /workflows/old, then
  // /workflows/new is added on top, so one more step back finds /workflows.
  navigate(-1)
  expect(addresses()).toEqual(['/workflows/new', '/workflows/new'])
  navigate(-1)
  expect(addresses()).toEqual(['/workflows', '/workflows'])

  openSettings()
  page.navigate('/workflows/new')
  // A visit with another key drops the waiting move, and two steps back then pass over the
  // settings.
  navigate('/inbox')
  expect(addresses()).toEqual(['/inbox', '/inbox'])
  navigate(-2)
  expect(addresses()).toEqual(['/workflows', '/workflows'])
})

it.each([
  ['//settings/', '/settings'],
  ['/workflows?', '/workflows'],
  ['/workflows?view=log#top', '/workflows?view=log'],
])('takes "%s" for "%s"', (written, address) => {
  const { pathname, search } = createMemoryHistory(written).store.getState()
  expect(pathname + search).toBe(address)
})

// The path is split before it is decoded, so "%2F" stays within one parameter; a lone "%" cannot
// be decoded and is kept.
it.each([
  ['workflows/:workflowId', '/workflows/a%2Fb/', { workflowId: 'a/b' }],
  ['workflows/:workflowId', '/workflows/100%', { workflowId: '100%' }],
  ['workflows/:workflowId', '/workflows', null],
  ['workflows/:workflowId', '/agents/7', null],
  ['', '/', {}],
])('finds for "%s" in "%s" %o', (pattern, address, params) => {
  expect(matchPath(pattern, address)).toEqual(params)
})
