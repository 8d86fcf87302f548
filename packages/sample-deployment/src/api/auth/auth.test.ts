/*
 * Drives the sign-in routes of a running sample deployment through its API and reads the answers
 * as a client would. Each test gets its own deployment, so a setting changed or an account made in
 * one does not reach the next. Most of the work is following one-time things through their life: a
 * refresh token and a provider claim are used and then tried again, and a registration goes from
 * refusal to a working account. A table of refused calls checks the status and the note left in
 * the traffic log.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createSampleDeployment, SAMPLE_PASSWORD, type SampleDeployment } from '../../index.ts'
import type { Tokens } from '../../sessions.ts'
import { caller } from '../../testing/caller.ts'

/**
 * Replaced before each test and closed after it, so a helper made by caller must be created inside
 * the test that uses it.
 */
let deployment: SampleDeployment
beforeEach(async () => {
  deployment = await createSampleDeployment()
})
afterEach(() => deployment.close())

/**
 * Only the parts of a sign-in answer that the tests read.
 */
interface Session {
  tokens: Tokens
  user: { email: string }
}

test('a refresh token works once, and its successor goes on', async () => {
  const send = caller(deployment)
  const login = { email: 'maria@northlight.example', password: SAMPLE_PASSWORD }
  const first = await send<Session>('POST', '/auth/login', login)
  const refresh = (token: string) =>
    send<Session>('POST', '/auth/refresh', { refresh_token: token })

  const second = await refresh(first.body.tokens.refresh_token)
  expect(second.body.user.email).toBe(login.email)
  expect(await refresh(first.body.tokens.refresh_token)).toMatchObject({
    status: 401,
    body: { code: 'invalid_grant' },
  })
  // The replay above was refused without harm to the successor, which still refreshes: using a
  // spent token again does not end the session.
  expect((await refresh(second.body.tokens.refresh_token)).status).toBe(200)
})

test('a registration needs its invite and the code from the e-mail', async () => {
  // Changed on the running deployment before the first call. The registration that follows carries
  // no invite key and therefore gets 403.
  deployment.settings.registration = 'invite'
  const send = caller(deployment)
  const account = {
    email: 'olga@northlight.example',
    password: 'lamp shade 9',
    full_name: 'Olga Marsh',
  }
  expect((await send('POST', '/auth/register', account)).status).toBe(403)

  // No e-mail goes out for the invite; its key is taken from the answer instead.
  const invite = { email: account.email, send_email: false }
  const { body } = await caller(deployment, 'admin')<{ invite_key: string }>(
    'POST',
    '/admin/invites',
    invite,
  )
  const started = await send<{ challenge_token: string }>('POST', '/auth/register', {
    ...account,
    invite_key: body.invite_key,
  })
  expect(started.body).toMatchObject({ verification_required: true })

  // Accepts null because lastCode may have no code to give. The route wants a string, so a mail
  // that was never sent shows up here as a failed expectation.
  const verify = (code: string | null) =>
    send('POST', '/auth/register/verify', {
      challenge_token: started.body.challenge_token,
      code,
    })
  // A wrong code must not use up the registration: the next call succeeds with the same challenge
  // token.
  expect((await verify('000000')).status).toBe(400)
  expect(await verify(deployment.mail.lastCode(account.email))).toMatchObject({
    status: 200,
    body: { user: { full_name: 'Olga Marsh', role: 'member' } },
  })
  // The new account can act at once, and its own folder is there but empty, which is a 200 without
  // entries and not a 404.
  const ownFolder = await caller(deployment, 'olga')('GET', '/knowledge/tree?path=~/raw&depth=1')
  expect(ownFolder).toMatchObject({ status: 200, body: { entries: [] } })
})

// The first two rows fail on strict schemas: the extra field `all` is answered with 422 before the
// token 'x' is looked up.
test.each([
  ['an unknown field', 'POST', '/auth/logout', { refresh_token: 'x', all: true }, 422],
  ['an unknown query parameter', 'GET', '/health?verbose=1', undefined, 422],
  ['a body where none belongs', 'POST', '/auth/me/password', undefined, 401],
  ['another method', 'POST', '/health', undefined, 404],
])('refuses %s and notes why', async (_what, method, path, body, status) => {
  expect((await caller(deployment)(method, path, body)).status).toBe(status)
  // The log is read after the call has been awaited, so the last entry belongs to this request.
  expect(deployment.traffic.requests.at(-1)).toMatchObject({ status, refusal: expect.any(String) })
})

test('whoever signs in at a provider is waited for', async () => {
  const send = caller(deployment)
  const begun = await send<{ url: string; claim_id: string; poll_secret: string }>(
    'POST',
    '/integrations/google/url',
    { intent: 'login', completion: 'browser_poll' },
  )
  const { claim_id, poll_secret, url } = begun.body
  const poll = () => send('POST', '/integrations/google/poll', { claim_id, poll_secret })

  // While the person has not decided, a poll gets 404 and leaves the claim alive. After the
  // decision one poll signs in, and the next gets 400 because the claim is gone.
  expect((await poll()).status).toBe(404)
  deployment.providers.decide(url, { email: 'ines@northlight.example' })
  expect(await poll()).toMatchObject({
    status: 200,
    body: { user: { full_name: 'Ines Carvalho' } },
  })
  expect((await poll()).status).toBe(400)
})
