/*
 * Plays through lost answers and lost requests while a server is being added, against a test
 * deployment. It shows that hasArrived compares more than name and URL.
 */
import { expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { connectionsOf } from '../connectionsOf'
import { emptyRow, formOf } from './serverForm'

it('takes a server whose answer was lost for the same one only with the same headers', async () => {
  const deployment = await startDeployment()
  const { serverStore } = connectionsOf(testConnection(signInTo(deployment).session))
  const header = { ...emptyRow(), key: 'Authorization', value: 'Bearer old' }
  const form = { ...formOf(null), label: 'Prices', url: 'https://prices.example/mcp' }
  const sent = { ...form, headers: [header] }
  deployment.faults.add({ method: 'POST', path: '/v1/integrations/mcp', cut: 'answer' })
  const { signal } = new AbortController()
  // The deployment has stored the server by now, yet write rejects because only the answer was
  // cut.
  await expect(serverStore.write({ record: null, form: sent }, () => {}, signal)).rejects.toThrow()
  const corrected = { ...form, headers: [{ ...header, value: 'Bearer new' }] }
  // Name and URL match the stored server; "Bearer new" against "Bearer old" is the sole
  // difference.
  expect(await serverStore.hasArrived(corrected)).toBe(false)
  expect(await serverStore.hasArrived(sent)).toBe(true)
  // The correction gets lost on its way there.
  deployment.faults.add({ method: 'POST', path: '/v1/integrations/mcp', cut: 'request' })
  await expect(
    serverStore.write({ record: null, form: corrected }, () => {}, signal),
  ).rejects.toThrow()
  // The server with "Bearer old" is still there under the same name and URL, and must not pass for
  // the corrected one.
  expect(await serverStore.hasArrived(corrected)).toBe(false)
})
