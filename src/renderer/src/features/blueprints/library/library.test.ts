/*
 * Runs the library and its installations against a started test deployment, chiefly to see what
 * happens when requests fail, answers get lost or something changes in between. One helper opens a
 * library and waits for its first list; the other goes on to an installation with a chosen space.
 * Faults cut, hold or answer requests by path, and the recorded traffic shows what was sent.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { systemClock } from '@shared/time/clock'
import { passTimeWith } from '@shared/testing/passTimeWith'
import { createTestClock } from '@shared/testing/testClock'
import { toast } from '@renderer/kit/toasts/toastStore'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { createLibrary } from './createLibrary'

const FIRST_FILE = 'brand/Skills/plan-interview/SKILL.md'

async function openLibrary(blueprints: 'skills' | 'documents' = 'skills', clock = systemClock) {
  const deployment = await startDeployment({ blueprints })
  const { person, session } = signInTo(deployment)
  const library = createLibrary(testConnection(session, { clock }))
  library.open()
  const titles = () => library.found.store.getState().data?.items.map(({ slug }) => slug)
  // Once six blueprints are listed, the status and the first page have both been read, so the
  // repository exists.
  await expect.poll(titles).toHaveLength(6)
  // Looks into the deployment's own data, which tells whether a file was written even when the
  // client never got an answer.
  const contentOf = (path: string) => deployment.data.knowledge.find(path, person)?.content
  const sent = (path: RegExp) =>
    deployment.traffic.requests.filter((request) => path.test(request.path))
  return { contentOf, deployment, library, sent, titles }
}

/** As far as the form in which people choose the place. */
async function beginInstallation(blueprints?: 'skills' | 'documents') {
  const opened = await openLibrary(blueprints)
  const { library } = opened
  library.select('customer-interviews')
  await expect.poll(() => library.details.store.getState().data).toBeTruthy()
  library.beginInstallation()
  // beginInstallation sets this before it returns, so no polling is needed; null means that one of
  // its conditions was not met.
  const { installation } = library.store.getState()
  if (!installation) throw new Error('Nothing is being installed.')
  await expect.poll(() => installation.choice.getState().targetSpace).toBe('~')
  installation.choose({ targetSpace: 'brand' })
  return { ...opened, installation }
}

it('installs once what was reviewed, however often the answer is lost', async () => {
  const { contentOf, deployment, installation, sent } = await beginInstallation()
  await installation.review()
  await installation.install()
  // A plan alone is not enough: until setReviewed(true), install sends no request.
  expect(sent(/install$/)).toHaveLength(0)

  installation.setReviewed(true)
  // Only the answer is lost: the client reports an error although the file has been written, as
  // the next checks show.
  deployment.faults.add({ path: /install$/, cut: 'answer' })
  await installation.install()
  expect(installation.installing.store.getState().error).toMatch(/could not be reached/)
  expect(contentOf(FIRST_FILE)).toBeDefined()
  await installation.install()
  expect(installation.step.getState()).toMatchObject({ result: { replayed: true } })
  // Equal bodies show that the second attempt repeats the first operation, which is then answered
  // as replayed.
  const [first, second] = sent(/install$/).map(({ body }) => body)
  expect(second).toEqual(first)
})

it('knows its own files again after the answer was lost and somebody has begun anew', async () => {
  const { deployment, installation, library, sent } = await beginInstallation('documents')
  installation.choose({ documentFolder: 'Talks' })
  // The first round loses the request, the second the answer. The review in the second round must
  // still find no conflicts, since the first round wrote nothing.
  for (const cut of ['request', 'answer'] as const) {
    await installation.review()
    expect(installation.step.getState()).toMatchObject({ plan: { conflicts: [] } })
    installation.setReviewed(true)
    deployment.faults.add({ path: /install$/, cut })
    await installation.install()
    installation.backToChoice()
  }
  library.leaveInstallation()
  library.beginInstallation()
  const next = library.store.getState().installation
  await expect.poll(() => next?.locations.store.getState().data).toBeTruthy()
  await next?.review()
  expect(next?.step.getState()).toMatchObject({ name: 'installed', result: { replayed: true } })
  // Three reviews have run but only two preflights were sent; the last review ended directly in
  // the installed step.
  expect(sent(/preflight$/)).toHaveLength(2)
})

it('leads back to the details when the blueprint changes between the review and the installation', async () => {
  const { contentOf, deployment, installation, library } = await beginInstallation()
  await installation.review()
  installation.setReviewed(true)
  const { blueprints } = deployment.data
  // Publishing the same blueprint again gives it a new generation, so the plan reviewed above
  // belongs to an earlier one.
  blueprints.publish(blueprints.find('customer-interviews'))
  await installation.install()
  expect(library.store.getState()).toMatchObject({ installation: null, hasChanged: true })
  await expect
    .poll(() => library.details.store.getState().data?.blueprint_generation)
    .toBe('customer-interviews-2')
  expect(contentOf(FIRST_FILE)).toBeUndefined()
})

it('drops the plan for a place that was changed meanwhile', async () => {
  const { deployment, installation, sent } = await beginInstallation('documents')
  installation.choose({ documentFolder: 'Talks' })
  const release = deployment.faults.hold({ path: /preflight$/ })
  const isPlanned = installation.review()
  // The request for 'Talks' has to be on its way before the place changes; otherwise the test
  // would not cover an answer that arrives too late.
  await expect.poll(() => sent(/preflight$/)).toHaveLength(1)
  installation.choose({ documentFolder: 'Interviews' })
  release()
  await isPlanned
  expect(installation.step.getState()).toEqual({ name: 'choosing', isPlanning: false, error: '' })

  await installation.review()
  const [before, now] = sent(/preflight$/).map(({ body }) => body)
  expect(now).toMatchObject({ document_folder_name: 'Interviews' })
  // The new place gets its own operation_id instead of taking over that of the dropped plan.
  expect(now).not.toMatchObject({ operation_id: Object(before).operation_id })
})

it('plans nothing on a page that cannot check the files', async () => {
  const { installation, sent } = await beginInstallation()
  // The stub offers getRandomValues and nothing else of crypto. It is bound because the browser
  // method works only when called on the real object.
  vi.stubGlobal('crypto', { getRandomValues: crypto.getRandomValues.bind(crypto) })
  onTestFinished(() => void vi.unstubAllGlobals())
  await installation.review()
  expect(installation.step.getState()).toMatchObject({
    error: 'This browser cannot create a Blueprint installation operation.',
  })
  expect(sent(/preflight$/)).toHaveLength(0)
})

it('tells whoever has closed the library how the installation ended, and shows it again', async () => {
  const { deployment, installation, library } = await beginInstallation()
  const leave = installation.attend()
  await installation.review()
  installation.setReviewed(true)
  // Holding the answer keeps the installation running while the library is closed below.
  const release = deployment.faults.hold({ path: /install$/ })
  const isInstalled = installation.install()
  leave()
  // Called with false, this would end an idle installation; this one is still saving and therefore
  // stays in the store.
  library.close(false)
  release()
  await isInstalled
  expect(toast.getToasts().at(-1)?.message).toBe('Customer interviews is installed.')
  library.open()
  expect(library.store.getState().installation?.step.getState().name).toBe('installed')
  // The same call now ends the installation, because nothing is being saved any more.
  library.close(false)
  expect(library.store.getState().installation).toBeNull()
})

it('searches when the typing pauses, and keeps what it has when the next page fails', async () => {
  const { deployment, library, sent, titles } = await openLibrary()
  // One blueprint per page leaves a second page for loadMore after the search.
  deployment.data.blueprints.pageSize = 1
  // Forgets the request for the opening list, so the count below covers the search alone.
  deployment.traffic.clear()
  // All three fall within the typing pause, so only the last query is sent.
  for (const query of ['a', 'an', 'answer']) library.search(query)
  await expect.poll(titles).toEqual(['press-folder'])
  expect(sent(/blueprints\/v2$/)).toHaveLength(1)

  deployment.faults.add({ path: /blueprints\/v2$/, answer: { status: 502 } })
  library.loadMore()
  await expect.poll(() => library.found.store.getState().error).toMatch(/could not be reached/)
  expect(titles()).toHaveLength(1)
  // Asks for the failed second page again, which brings the titles from one to two.
  library.retryList()
  await expect.poll(titles).toHaveLength(2)
})

it.each([
  ['the status', 'status', /status$/],
  ['the list', 'found', /blueprints\/v2$/],
  ['the details', 'details', /press-folder$/],
] as const)('asks again for %s by itself, while the library is open', async (_, name, path) => {
  const clock = createTestClock()
  const { deployment, library, sent } = await openLibrary('skills', clock)
  const pass = passTimeWith(clock, [deployment])
  const now = () => library[name].store.getState()
  const fail = async () => {
    // So many repetitions keep the fault in force for every attempt until restore is called.
    const restore = deployment.faults.add({ path, answer: { status: 502 }, times: 1000 })
    library.open()
    // The repository from openLibrary survives the close, so the details can be asked for without
    // waiting for the new status.
    library.select('press-folder')
    await expect.poll(now).toMatchObject({ error: expect.stringMatching(/not be reached/) })
    return restore
  }
  library.close(false)
  const restore = await fail()
  restore()
  // Nothing calls a retry here; passing two seconds on the test clock has to be enough for the
  // data to arrive.
  await pass(2000)
  expect(now()).toMatchObject({ data: expect.anything(), error: '' })

  library.close(false)
  await fail()
  // Closed while the read is still failing: a whole minute on the clock must then add no further
  // request.
  library.close(false)
  const asked = sent(path).length
  await pass(60_000)
  expect(sent(path)).toHaveLength(asked)
})
