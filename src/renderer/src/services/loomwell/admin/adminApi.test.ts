/*
 * Drives the admin API over a page connection to one deployment, started once and shared by the
 * tests. They run in order and leave their changes behind: the first deletes an account, the
 * second reads the recorded traffic, the third looks straight into the deployment's data.
 */
import { isUuid } from '@shared/ids/uuid'
import { expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { connectAsPage, signInTo } from '../../session/testing/signIn'
import { createAdminApi } from './adminApi'

const ADMINISTRATOR = 3

const deployment = await startDeployment()
const adminApi = createAdminApi(connectAsPage(signInTo(deployment, ADMINISTRATOR).session))

it('looks after people', async () => {
  const [maria] = await adminApi.listUsers()
  if (!maria) throw new Error('The sample needs people.')
  expect(await adminApi.updateUserRole(maria.id, 'admin')).toMatchObject({ role: 'admin' })
  // The answer of this call goes unchecked by the API, so the test only shows that it does not
  // reject.
  await adminApi.setAdminPassword(maria.id, 'a new password')
  expect(await adminApi.deactivateUser(maria.id)).toMatchObject({ is_active: false })
  await adminApi.deleteUser(maria.id)
  expect(await adminApi.listUsers()).not.toContainEqual(expect.objectContaining({ id: maria.id }))
})

it('invites somebody once for each key, and without one where keys are unknown', async () => {
  const invite = await adminApi.createInvite('ann@northlight.example', false, {
    idempotencyKey: 'own',
  })
  expect(await adminApi.revokeInvite(invite.id)).toMatchObject({ status: 'revoked' })
  await adminApi.createInvite('ben@northlight.example', true)
  const last = await adminApi.createInvite('cleo@northlight.example', true, {
    includeIdempotencyKey: false,
  })
  await adminApi.retryInviteEmail(last.id, true)
  expect(await adminApi.listInvites()).toContainEqual(expect.objectContaining({ id: last.id }))
  // Takes the first three recorded invitations in the order sent above, so an invitation made by
  // an earlier test would shift them all.
  const [own, fresh, none] = deployment.traffic
    .to('POST', '/v1/admin/invites')
    .map(({ headers }) => headers['idempotency-key'])
  expect([own, isUuid(fresh), none]).toEqual(['own', true, undefined])
})

it('sets up who sends e-mail, and keeps the stored key unless another is given', async () => {
  const setup = {
    provider: 'resend',
    senderName: 'Northlight',
    fromAddress: 'no@northlight.example',
  }
  // A function, so that it reads the key at the moment of the check. The API's own records only
  // carry has_api_key.
  const stored = () => deployment.data.emailSetup.api_key
  await adminApi.saveEmailProvider({ ...setup, apiKey: ' new ' })
  await adminApi.saveEmailProvider({ ...setup, apiKey: '  ' })
  // The second save sent only blanks and changed nothing, and the first key kept its outer spaces.
  expect(stored()).toBe(' new ')
  expect(await adminApi.verifyEmailProvider()).toMatchObject({ status: 'valid' })
  expect(await adminApi.setEmailProviderEnabled(false)).toMatchObject({ enabled: false })
  expect(await adminApi.getEmailProvider()).toMatchObject({ sender_name: 'Northlight' })
})
