/*
 * Makes requests fail on purpose over real HTTP and checks both what the client sees and what the
 * deployment did. A fresh deployment for each test keeps leftover faults and mails from reaching
 * the next one. Each fault is queued first and used up by the requests that match it, so it must
 * be added before the call it should spoil.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createSampleDeployment, type SampleDeployment } from '../index.ts'
import { caller } from '../testing/caller.ts'

let deployment: SampleDeployment
beforeEach(async () => {
  deployment = await createSampleDeployment()
})
afterEach(() => deployment.close())

test('a fault meets as many requests as it says, then all is well', async () => {
  const send = caller(deployment)
  deployment.faults.add({ path: '/v1/health', times: 2, answer: { status: 503, body: 'busy' } })
  const ask = async () => (await fetch(`${deployment.origin}/v1/health`)).status
  expect([await ask(), await ask(), await ask()]).toEqual([503, 503, 200])
  expect((await send('GET', '/deployment')).status).toBe(200)
})

test('a connection cut before the request is carried out leaves nothing done', async () => {
  const email = 'maria@northlight.example'
  const reset = () => caller(deployment)('POST', '/auth/password-reset/request', { email })

  // Cut before the handler runs, so no mail exists. The fault meets one request and is then gone,
  // leaving the next one to the second fault.
  deployment.faults.add({ method: 'POST', cut: 'request' })
  await expect(reset()).rejects.toThrow('fetch failed')
  expect(deployment.mail.mails).toHaveLength(0)

  // Here the handler finishes before the socket is reset: the client sees the same error, yet the
  // mail is there.
  deployment.faults.add({ method: 'POST', cut: 'answer' })
  await expect(reset()).rejects.toThrow('fetch failed')
  expect(deployment.mail.mails).toHaveLength(1)
})

test('an answer can break off after some bytes of its body', async () => {
  // With bytes to let through, status and full content length go out first, so fetch resolves with
  // 200 and only reading the body fails.
  deployment.faults.add({ path: '/v1/deployment', cut: 'answer', afterBytes: 5 })
  const response = await fetch(`${deployment.origin}/v1/deployment`)
  expect(response.status).toBe(200)
  await expect(response.text()).rejects.toThrow()
})

test('a deployment that was down comes back at the same address with the same sign-ins', async () => {
  const send = caller(deployment, 'maria')
  await deployment.goDown()
  await expect(send('GET', '/health')).rejects.toThrow('fetch failed')
  await deployment.comeBack()
  const profile = { full_name: 'Maria Lindqvist', timezone: 'Europe/Porto' }
  // Europe/Porto is not a known time zone name, hence 422.
  expect((await send('PATCH', '/auth/me', profile)).status).toBe(422)
  expect((await send('PATCH', '/auth/me', { ...profile, timezone: 'Europe/Lisbon' })).status).toBe(
    200,
  )
})
