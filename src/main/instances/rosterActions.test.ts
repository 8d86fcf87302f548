/*
 * Runs the queued operations on the deployment list against a sample deployment and a client that
 * are both made afresh for each test. A test calls an operation, then checks the roster, the
 * copies sent to windows, the saved tokens or the instances whose folders were disconnected. Where
 * order matters, it holds the disconnecting open and queues a second operation behind the first.
 */
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { beforeEach, expect, it, vi } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { waitUntil } from '../testing/waitUntil'
import { createTestInstances, type TestInstances } from '../testing/instances'

const MARIA = 'maria@northlight.example'

let client: TestInstances
let deployment: SampleDeployment
beforeEach(async () => {
  vi.spyOn(console, 'info').mockImplementation(() => undefined)
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  deployment = await startDeployment()
  client = createTestInstances()
})

/** Disconnecting local folders takes until the returned function is called. */
function holdRevocation(): () => void {
  let release = () => {}
  // The promise runs its callback at once, so the real resolver has replaced the empty function
  // before it is returned.
  client.revocation.done = new Promise((resolve) => {
    release = resolve
  })
  return release
}

// The blank name trims to nothing, so the hostname takes its place, without the port 8443 that the
// base URL keeps.
it('names an added deployment by its host and refuses what is no address', async () => {
  const added = await client.rosterActions.add(' Team.Example.com:8443 ', ' ')
  expect(added).toMatchObject({
    baseUrl: 'https://team.example.com:8443/v1',
    displayName: 'team.example.com',
  })
  await expect(client.rosterActions.add('ftp://team.example.com')).rejects.toThrow(
    'Invalid Deployment URL: Enter a valid Loomwell URL.',
  )
  expect(client.roster.instances).toMatchObject([added])
})

it('shows windows a change that the disk did not take', async () => {
  const first = await client.rosterActions.add('one.example')
  client.breakDisk()
  await expect(client.rosterActions.add('two.example')).rejects.toThrow()
  await expect(client.rosterActions.signOut(first.id)).rejects.toThrow()
  // Both changes hold in memory although saving threw: the add left one and two, the sign-out then
  // removed one. Windows are told in a finally block, so they see this too.
  expect(client.rosters.at(-1)?.instances.map(({ displayName }) => displayName)).toEqual([
    'two.example',
  ])
})

it('disconnects the local folders of a deployment before leaving it', async () => {
  const { rosterActions, roster } = client
  const first = await rosterActions.add('one.example')
  const release = holdRevocation()
  const adding = rosterActions.add('two.example')
  await waitUntil(() => client.revoked.length > 0)
  expect(roster.activeId).toBe(first.id)
  release()
  const second = await adding
  // The second is active already, so this disconnects nothing; only the switch back does.
  await rosterActions.switchTo(second.id)
  await rosterActions.switchTo(first.id)
  expect(client.revoked).toEqual([first.id, second.id])
})

it('never activates a deployment that was signed out while the switch waited', async () => {
  const { rosterActions, roster } = client
  const first = await rosterActions.add('one.example')
  const second = await rosterActions.add('two.example')
  const release = holdRevocation()
  const signingOut = rosterActions.signOut(first.id)
  // The entry is looked up when the switch gets its turn, after the removal. A lookup at the time
  // of the call would still have found it.
  const switching = rosterActions.switchTo(first.id)
  release()
  await signingOut
  await expect(switching).rejects.toThrow(`Instance "${first.id}" not found in registry.`)
  expect(roster.activeId).toBe(second.id)
})

it('keeps a new sign-in that arrives while an earlier sign-out still waits', async () => {
  const id = await client.signIn(deployment, MARIA)
  const signedInAgain = deployment.sessions.signIn(client.sessions.getSessionUser(id)?.id ?? '')
  const release = holdRevocation()
  const clearing = client.rosterActions.clearRefreshToken()
  const storing = client.rosterActions.storeRefreshToken(signedInAgain.refresh_token)
  release()
  await Promise.all([clearing, storing])
  // Storing does not wait for an access token, which comes with the first refresh of the new
  // session.
  await waitUntil(() => client.sessions.getSessionAccessToken(id))
})

it('drops everything of the old deployment when an entry moves to another address', async () => {
  const id = await client.signIn(deployment, MARIA)
  await waitUntil(() => client.roster.find(id)?.displayName === 'Northlight')
  await client.rosterActions.setAddress(deployment.origin, id)
  expect(client.roster.find(id)).toMatchObject({ displayName: 'Northlight', logoUrl: null })

  await client.rosterActions.setAddress('http://localhost:8000', id)
  // The strict comparison also fails on members that are present but undefined, so logo and unread
  // count must be left out altogether. Unlike the name of an added entry, this one keeps the port.
  expect(client.rosters.at(-1)?.instances).toStrictEqual([
    { id, baseUrl: 'http://localhost:8000/v1', displayName: 'localhost:8000', signedIn: false },
  ])
  expect([client.savedToken(id), client.sessions.getSessionAccessToken(id)]).toEqual([null, null])
})

it('leaves the entry alone that became active before an address arrived for another one', async () => {
  const { rosterActions, roster } = client
  const first = await rosterActions.add('one.example')
  const second = await rosterActions.add('two.example')
  await rosterActions.setAddress('three.example', first.id)
  // The second entry is active, so neither the first id nor null matches and both calls change
  // nothing.
  await rosterActions.setAddress('three.example', null)
  expect(roster.instances).toMatchObject([first, second])
})

it('stores a sign-in only for the deployment that issued it', async () => {
  const id = await client.signIn(deployment, MARIA)
  const token = client.savedToken(id) ?? ''
  await client.rosterActions.add('two.example')
  // No instance is named, so the token is meant for the active two.example. The check comes before
  // any token is replaced.
  await expect(client.rosterActions.storeRefreshToken(token)).rejects.toThrow(
    'This sign-in belongs to another Deployment.',
  )
  expect(client.rosters.at(-1)?.instances.map(({ signedIn }) => signedIn)).toEqual([true, false])
})

it('opens the entry that an address has already', async () => {
  const id = await client.signIn(deployment, MARIA)
  const other = await client.rosterActions.add('two.example')
  expect(client.roster.find(other.id)?.isUnused).toBe(true)
  // The trailing slash is gone once the address is normalized, so the existing entry is activated
  // in its place and none is appended.
  expect(await client.rosterActions.add(`${deployment.origin}/`)).toMatchObject({ id })
  expect(client.roster).toMatchObject({ activeId: id, instances: [{ id }, { id: other.id }] })
  expect(client.roster.find(id)?.isUnused).toBeUndefined()
})

it('signs out the deployment that is named, whichever is active by then', async () => {
  const other = await startDeployment()
  const left = await client.signIn(deployment, MARIA)
  const kept = await client.signIn(other, MARIA)
  // Without the id this would sign out the active entry.
  await client.rosterActions.clearRefreshToken(left)
  expect([client.savedToken(left), client.savedToken(kept)]).toEqual([null, expect.any(String)])
  expect(client.forgotten).toEqual([left])
})
