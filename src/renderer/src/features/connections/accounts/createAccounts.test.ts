/*
 * Tests how an account that was connected in the browser is finished in the app, from the claim to
 * the notice people read. Each test signs in to a fresh sample deployment, begins or makes up a
 * claim, calls finish without awaiting it, and waits for the notice instead.
 */
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { beforeEach, expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { systemClock } from '@shared/time/clock'
import { until } from '@renderer/kit/lib/until'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { connectionsOf } from '../connectionsOf'

let deployment: SampleDeployment
// A new deployment each time keeps the faults and the recorded traffic of one test out of the
// next.
beforeEach(async () => {
  deployment = await startDeployment()
})
const email = 'ines@elsewhere.example'

/** Ines looks at her connections. */
function openApps(clock = systemClock) {
  const { session } = signInTo(deployment, 1)
  const { userId } = session
  const connections = connectionsOf(testConnection(session, { clock }))
  const { notices, accounts } = connections
  notices.attend()
  // Only a success or an error ends the wait; a notice of any other kind is passed over, so a test
  // reads the final outcome.
  const told = async () => {
    await until(
      notices.store,
      ({ notice }) => notice?.kind === 'success' || notice?.kind === 'error',
    )
    return notices.store.getState().notice?.message
  }
  return { ...connections, accounts, told, userId }
}

it('says that an account is connected when somebody else has got the answer', async () => {
  const { accounts, client, told, userId } = openApps()
  const { id, url } = await deployment.providers.begin('Google')
  deployment.providers.decide(url, { email })
  // The test takes the claim itself, so the finish below comes second. It still has to report
  // success, with the status showing the connected address.
  await client.claimGoogleIntegration(id)
  void accounts.finish({ provider: 'google', claimId: id, userId })
  expect(await told()).toBe('Google connected successfully.')
  expect(accounts.statuses.store.getState().data?.google.email).toBe(email)
})

// For 404 and 403 the app has its own words and leaves out the detail of the answer. For 422 the
// detail, here "Not now", becomes part of the message.
it.each([
  [404, 'the connection request has expired. Try connecting again.'],
  [403, "this sign-in doesn't match the account that started the connection."],
  [422, 'Validation error: Not now'],
])('words a claim that was refused with %i', async (status, reason) => {
  const { accounts, told, userId } = openApps()
  deployment.faults.add({
    path: '/v1/integrations/microsoft/claim',
    answer: { status, body: { detail: 'Not now' } },
  })
  void accounts.finish({ provider: 'microsoft', claimId: 'c', userId })
  expect(await told()).toContain(`Couldn't finish connecting Outlook: ${reason}`)
})

it('never connects the account of somebody else, who was signed in when it was begun', async () => {
  const { accounts, told } = openApps()
  // The claim names maria while another user's session is open.
  void accounts.finish({ provider: 'google', claimId: 'c', userId: 'maria' })
  expect(await told()).toContain("this sign-in doesn't match the account that started")
  // No request was sent at all, so the mismatch is noticed in the app and not left to the server
  // to refuse.
  expect(deployment.traffic.to('POST', '/v1/integrations/google/claim')).toEqual([])
})

it('waits with what the browser has brought back until the network is there', async () => {
  // The pauses between two attempts pass quickly, the limits for an answer do not.
  const after = (ms: number, run: () => void) => systemClock.after(ms < 10_000 ? ms / 100 : ms, run)
  // A pause of 2000 ms passes in 20 ms, while a limit of 10,000 ms or more keeps its length, so
  // slow answers are not cut short.
  const { accounts, told, userId } = openApps({ ...systemClock, after })
  const { id, url } = await deployment.providers.begin('Microsoft')
  deployment.providers.decide(url, { email })
  // Two requests are lost on the way, so success can only come from an attempt after them, made
  // without anyone asking again.
  deployment.faults.add({ path: '/v1/integrations/microsoft/claim', cut: 'request', times: 2 })
  void accounts.finish({ provider: 'microsoft', claimId: id, userId })
  expect(await told()).toBe('Outlook connected successfully.')
})
