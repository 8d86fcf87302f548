import type { SampleDeployment } from '@loomwell/sample-deployment'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock } from '@shared/testing/testClock'
import { UNDRAWABLE_TYPE } from '@shared/undrawable'
import { expect, it } from 'vitest'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { documentImagesOf, imageInPage } from './documentImages'

const place = { documentPath: 'engineering/Lamp 2/Repair.md' }

async function open() {
  const deployment = await startDeployment()
  const [maria] = deployment.data.people
  if (!maria) throw new Error('Nobody works here.')
  const picture = deployment.data.knowledge.open('engineering/Lamp 2/Parts.webp', maria).node
  const clock = createTestClock()
  const connection = testConnection(signInTo(deployment).session, { clock })
  return { deployment, picture, clock, images: documentImagesOf(connection) }
}
const reads = ({ traffic }: SampleDeployment) =>
  traffic.requests.filter(({ method, path }) => method === 'GET' && path.includes('assets')).length

it('reads an image once for all who show it, and one at a path anew after a while', async () => {
  const { deployment, picture, clock, images } = await open()
  const byId = { assetId: picture.id }
  const [first, second] = await Promise.all([images.read(byId, place), images.read(byId, place)])
  expect([first?.size, second]).toEqual([picture.bytes?.length, first])
  await clock.advance(60_000)
  expect(await images.read(byId, place)).toBe(first)
  const before = reads(deployment)

  const byPath = { path: picture.path }
  await images.read(byPath, place)
  await images.read(byPath, place)
  expect(reads(deployment)).toBe(before + 1)
  await clock.advance(31_000)
  await images.read(byPath, place)
  expect(reads(deployment)).toBe(before + 2)
})

it('waits for a deployment that is away, and gives up what is not there or no image', async () => {
  const { deployment, picture, clock, images } = await open()
  deployment.faults.add({ method: 'GET', cut: 'request' })
  const image = images.read({ assetId: picture.id }, place)
  await expect.poll(() => clock.pending().length).toBeGreaterThan(0)
  await clock.advance(5000)
  expect((await image)?.type).toBe('image/webp')
  expect(await images.read({ path: 'engineering/Missing.png' }, place)).toBeNull()

  picture.content_type = 'application/pdf'
  expect(await images.read({ path: picture.path }, place)).toBeNull()
})

it('says so in place of a drawing that nobody could finish', async () => {
  const { picture, images } = await open()
  picture.content_type = UNDRAWABLE_TYPE
  const note = await images.read({ assetId: picture.id }, place)
  expect(note?.type).toBe('image/svg+xml')
  expect(await note?.text()).toContain('too complex to show')
})

it.each([
  ['loomwell-image: 12 ', { assetId: '12' }],
  ['loomwell-image:', undefined],
  ['Photos/100%25 linen.png', { path: 'company/Photos/100%25 linen.png' }],
  ['./a.png', { path: 'company/a.png' }],
  ['/workspace/a.png', undefined],
  ['https://example.org/a.png', undefined],
  ['data:image/png;base64,AA==', undefined],
  ['#top', undefined],
])('knows what an image of a page shows: %s', (source, image) => {
  expect(imageInPage(source, 'company/Board.html')).toEqual(image)
})
