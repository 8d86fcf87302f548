import { expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { until } from '@renderer/kit/lib/until'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { connectionsOf } from '../connectionsOf'

const deployment = await startDeployment()
const email = 'ines@elsewhere.example'

/** Ines looks at her connections. */
function openApps() {
  const { session } = signInTo(deployment, 1)
  const connections = connectionsOf(testConnection(session))
  const { notices, accounts } = connections
  notices.attend()
  const told = async () => {
    await until(
      notices.store,
      ({ notice }) => notice?.kind === 'success' || notice?.kind === 'error',
    )
    return notices.store.getState().notice?.message
  }
  return { ...connections, accounts, told }
}

it('says that an account is connected when somebody else has got the answer', async () => {
  const { accounts, client, told } = openApps()
  const { id, url } = await deployment.providers.begin('Google')
  deployment.providers.decide(url, { email })
  await client.claimGoogleIntegration(id)
  void accounts.finish({ provider: 'google', claimId: id })
  expect(await told()).toBe('Google connected successfully.')
  expect(accounts.statuses.store.getState().data?.google.email).toBe(email)
})

it.each([
  [404, 'the connection request has expired. Try connecting again.'],
  [403, "this sign-in doesn't match the account that started the connection."],
  [422, 'Validation error: Not now'],
])('words a claim that was refused with %i', async (status, reason) => {
  const { accounts, told } = openApps()
  deployment.faults.add({
    path: '/v1/integrations/microsoft/claim',
    answer: { status, body: { detail: 'Not now' } },
  })
  void accounts.finish({ provider: 'microsoft', claimId: 'c' })
  expect(await told()).toContain(`Couldn't finish connecting Outlook: ${reason}`)
})
