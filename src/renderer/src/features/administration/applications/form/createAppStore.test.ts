/*
 * Runs the store against a deployment started for these tests, mostly to check that a save reaches
 * the intended application and no other. The tests share one deployment and one client, so what
 * they leave behind is cleared before each of them. Lost answers are played by faults or by a
 * wrapped client. Results are read from the store's callbacks, the deployment's data or the
 * requests it received.
 */
import { beforeEach, expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { createAppBlueprintClient } from '@renderer/services/loomwell/integrations/appBlueprints'
import type { AppBlueprint } from '@renderer/services/loomwell/integrations/integrationRecords'
import { connectAsPage, signInTo } from '@renderer/services/session/testing/signIn'
import { type AppForm, formOf } from './appForm'
import { createAppStore } from './createAppStore'

const ADMINISTRATOR = 3
const deployment = await startDeployment()
const { session } = signInTo(deployment, ADMINISTRATOR)
const page = { origin: deployment.origin, assign: () => {} }
const client = createAppBlueprintClient(connectAsPage(session), page)
const { signal } = new AbortController()

/**
 * A new form in bearer mode with a key, so a full save has two steps: the application, then its
 * credential.
 */
const stock = { ...formOf(null), label: 'Stock', url: 'https://stock.example/mcp', apiKey: 'tok' }
/**
 * Reads the deployment's data directly, so faults set for requests do not matter here.
 */
const apps = () => deployment.data.workspaceApps.map(({ app_key, url }) => [app_key, url])

// Faults go first, since one left by the last test could make the listing or a deletion fail.
// `stock-list` stays, and is the first entry that later tests skip with `slice(1)`.
beforeEach(async () => {
  deployment.faults.clear()
  deployment.traffic.clear()
  for (const { id, app_key } of await client.listAppBlueprints())
    if (app_key !== 'stock-list') await client.deleteAppBlueprint(id)
})

/**
 * Collects what the store calls back with: one entry for the application, and a second one if a
 * credential was stored.
 */
async function save(
  store: ReturnType<typeof createAppStore>,
  form: AppForm,
  record?: AppBlueprint,
) {
  const stored: AppBlueprint[] = []
  await store.save({ record: record ?? null, form }, (app) => stored.push(app), signal)
  return stored
}

// "Stock-List" differs from the installed key only in its capitals, and is refused before anything
// is sent. A derived key gives way instead: with `stock` taken, the next is `stock_2`. A typed
// catalogue key such as `notion` is checked only against installed applications.
it('never takes the place of another application', async () => {
  const store = createAppStore(client)
  await expect(save(store, { ...stock, appKey: 'Stock-List' })).rejects.toThrow(
    'Another Workspace App has the app key "Stock-List".',
  )
  expect(deployment.traffic.to('POST', '/v1/admin/apps')).toEqual([])

  // A colleague has added one of this name since the list was read.
  await client.upsertAppBlueprint({
    app_key: 'stock',
    label: 'Stock',
    url: 'https://theirs.example',
  })
  const [app] = await save(store, stock)
  expect(app).toMatchObject({ app_key: 'stock_2', url: stock.url })
  expect(apps()).toContainEqual(['stock', 'https://theirs.example'])
  // One of the catalogue that is not installed may be named.
  expect(await save(store, { ...stock, appKey: 'notion' })).toMatchObject([
    {},
    { configured: true },
  ])
})

// The application arrives but its answer does not. The store lists again, finds an id that was not
// there before with the same key and label, and goes on to the credential without a second POST.
it('adds an application once, with its credential, when the answer is lost', async () => {
  deployment.faults.add({ method: 'POST', path: '/v1/admin/apps', cut: 'answer' })
  const stored = await save(createAppStore(client), stock)
  expect(stored).toMatchObject([{ app_key: 'stock' }, { configured: true }])
})

/** One that has stored `stock`, and could not hear of it. */
async function storeWithoutAnswers() {
  // True for the first call only; later saves go straight through to the client.
  let isAway = true
  const store = createAppStore({
    ...client,
    // Stores the application first and throws afterwards, as a lost answer would. The added fault
    // also spoils the listing by which the store would have found it, so the save fails while the
    // application exists.
    async upsertAppBlueprint(change) {
      const app = await client.upsertAppBlueprint(change)
      if (!isAway) return app
      isAway = false
      deployment.faults.add({ path: '/v1/admin/apps', answer: { status: 503 } })
      throw new Error('Failed to fetch')
    },
  })
  await expect(save(store, stock)).rejects.toThrow('Failed to fetch')
  return store
}

// The label still matches what was sent, so the second save updates that application by its id,
// although the address is new. Success makes the store forget it, and the same form then means a
// new one, `stock_2`.
it('still means the same application after a while without any answers', async () => {
  const store = await storeWithoutAnswers()
  const url = 'https://corrected.example/mcp'
  await save(store, { ...stock, url })
  expect(apps().slice(1)).toEqual([['stock', url]])

  // Another one of the same name is meant once this one is there.
  expect(await save(store, stock)).toMatchObject([{ app_key: 'stock_2' }, {}])
})

// Both label and address differ from what was sent, so nothing links the form to the earlier
// application, and a second one is added.
it('leaves it alone when another one is typed in its place', async () => {
  const url = 'https://notes.example/mcp'
  await save(await storeWithoutAnswers(), { ...stock, label: 'Notes', url })
  expect(apps().slice(1)).toEqual([
    ['stock', stock.url],
    ['notes', url],
  ])
})

// `app` is the record from before the colleague's change. Without a key, the edit is merged with
// the newest record, so the new label and the moved address both hold. With a key, the form is
// sent as it was on screen, which puts the old address back.
it('leaves alone what a colleague has changed, and sends a new credential only where it was meant to go', async () => {
  const store = createAppStore(client)
  const [app] = await save(store, stock)
  if (!app) throw new Error('The application is missing.')
  const moved = { id: app.id, url: 'https://moved.example/mcp' }
  await client.upsertAppBlueprint(moved)
  const form = { ...formOf(app), label: 'Stock list' }
  expect(await save(store, form, app)).toMatchObject([{ label: 'Stock list', url: moved.url }])

  // The first entry is the stored application; the second comes after its credential.
  const [, keyed] = await save(store, { ...form, authMode: 'bearer', apiKey: 'new' }, app)
  expect(keyed).toMatchObject({ url: stock.url })
})

// "certificate" is no mode of the form, which therefore holds null, and null passes the
// application's own mode on unchanged. The save is expected to fail here, so the test looks at the
// body that was sent.
it('leaves an application what only newer deployments know of it', async () => {
  const known = { id: '1', app_key: 'stock', transport: 'websocket', auth_mode: 'certificate' }
  const app = { ...known, label: 'Stock', url: stock.url }
  // This deployment does not know it either.
  await expect(
    save(createAppStore(client), { ...formOf(app), label: 'New' }, app),
  ).rejects.toThrow()
  expect(deployment.traffic.to('POST', '/v1/admin/apps')).toMatchObject([
    { body: { ...known, label: 'New' } },
  ])
})
