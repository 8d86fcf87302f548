/*
 * Checks the pure functions that turn a form into an app key and a credential. The cases are
 * tables of input and expected result, and none needs a deployment.
 */
import { expect, it } from 'vitest'
import { type AppForm, appKeyOf, credentialOf, formOf } from './appForm'
import { uniqueAppKey } from './appKeys'

/**
 * Longer than the 64 characters a key may have, so that the cases below reach the cutting.
 */
const long = 'a'.repeat(70)

// With 64 times "a" taken, the base is cut to 60 before `_2` is added, which leaves room for
// suffixes up to `_999`. In the case with "!! b", the cut at 64 ends on an underscore, which is
// dropped, leaving 63. A label without Latin letters or digits falls back to `app`.
it.each([
  ['Ünïcode', [], 'unicode'],
  ['Search', ['search', 'SEARCH_2'], 'search_3'],
  ['GitHub', ['GitHub'], 'github_2'],
  [long, [], 'a'.repeat(64)],
  [long, ['a'.repeat(64)], `${'a'.repeat(60)}_2`],
  [`${'a'.repeat(63)} !! b`, [], 'a'.repeat(63)],
  ['倉庫!', ['app'], 'app_2'],
])('makes of %j a key that nobody has', (label, taken, key) => {
  expect(uniqueAppKey(label, taken)).toBe(key)
})

// The list holds `app` twice and then `app_2` to `app_999`, which is every suffix that is tried.
it('finds no key where all are taken', () => {
  const taken = Array.from({ length: 1000 }, (_, index) => (index < 2 ? 'app' : `app_${index}`))
  expect(uniqueAppKey('App', taken)).toBeNull()
})

// Null and an emptied field differ: without a label, null gives no key, but '' gives `app`. A key
// that the application already has wins over a typed one.
it.each([
  [{ label: '', appKey: null }, null, ''],
  [{ label: '', appKey: '' }, null, 'app'],
  [{ label: 'Stock', appKey: ' Own ' }, null, 'Own'],
  [{ label: 'Stock', appKey: ' ' }, null, 'stock'],
  [{ label: 'Stock', appKey: 'new' }, { id: '1', label: 'Old', app_key: 'old' }, 'old'],
])('shows the key that %j will have', (form, app, key) => {
  expect(appKeyOf(form, app, [])).toBe(key)
})

const authorization = { api_key: 'Bearer tok', header_name: 'Authorization' }
// "bearertok" keeps its first letters because only "bearer" followed by white space counts as the
// prefix.
it.each<[Partial<AppForm>, object | null]>([
  [{ authMode: 'bearer', apiKey: ' bearer   tok ' }, authorization],
  [{ authMode: 'bearer', apiKey: 'tok' }, authorization],
  [
    { authMode: 'bearer', apiKey: 'bearertok' },
    { ...authorization, api_key: 'Bearer bearertok' },
  ],
  [
    { authMode: 'header', apiKey: 'k', headerName: ' X-Key ' },
    { api_key: 'k', header_name: 'X-Key' },
  ],
  [{ authMode: 'header', apiKey: ' ' }, null],
  [{ authMode: 'oauth', apiKey: 'tok' }, null],
  [{ authMode: 'none', apiKey: 'tok' }, null],
  // Nobody knows how the stored credential of an application is sent.
  [{ ...formOf({ id: '1', label: 'Stock', auth_mode: 'api_key' }), apiKey: 'tok' }, null],
])('stores of %j what the server expects', (form, credential) => {
  expect(credentialOf({ ...formOf(null), ...form })).toEqual(credential)
})
