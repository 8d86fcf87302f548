/*
 * Checks the switches over real HTTP and a real socket against one deployment, which is started
 * once and shared by the tests, so what one test changes is still there for the next. The first
 * test follows a colleague's write to a subscriber; the table after it checks how bad input is
 * answered.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createSampleDeployment, type SampleDeployment } from './index.ts'
import { caller, openSocket } from './testing/caller.ts'

let deployment: SampleDeployment
beforeAll(async () => {
  deployment = await createSampleDeployment()
})
afterAll(() => deployment.close())

/**
 * Returns the bare response, because fetch does not reject on a status such as 422 and the tests
 * want to look at it.
 */
const send = (method: string, path: string, body: unknown) =>
  fetch(`${deployment.origin}/_test${path}`, {
    method,
    body: JSON.stringify(body),
    headers: { 'content-type': 'application/json' },
  })

test('a terminal can write as a colleague and read what was said', async () => {
  const maria = deployment.data.personWithEmail('maria@northlight.example')
  const socket = await openSocket(deployment)
  socket.send({
    type: 'subscribe',
    request_id: 'r1',
    access_token: maria && deployment.sessions.signIn(maria.id).access_token,
    channels: ['knowledge'],
    cursors: {},
  })
  // Waits for the first frame before writing, so that the subscription stands when the document is
  // created.
  await socket.received(1)

  const path = 'engineering/Notes/Plug.md'
  await send('PUT', '/documents', { as: 'ines@northlight.example', path, content: '# Plug' })
  const [, heard] = await socket.received(2)
  expect(heard).toMatchObject({ channel: 'knowledge', payload: { path, action: 'created' } })

  await caller(deployment, 'maria')('GET', '/knowledge/tree?path=&depth=1')
  const requests = await (await fetch(`${deployment.origin}/_test/requests`)).json()
  // The list has exactly one entry, so the calls to the switches themselves must not show up in
  // it. The empty path in the query is kept as a pair.
  expect(requests).toEqual([
    expect.objectContaining({
      path: '/v1/knowledge/tree',
      owner: 'maria@northlight.example',
      query: [
        ['path', ''],
        ['depth', '1'],
      ],
    }),
  ])
})

// A lone bracket is a valid string, so it passes the schema and fails as a regular expression with
// 400, while a status of 5 breaks the schema and gives 422.
test.each([
  ['POST', '/faults', { pattern: '(' }, 400, 'Unterminated group'],
  ['POST', '/faults', { answer: { status: 5 } }, 422, '>=200'],
  ['POST', '/sign-ins', { url: 'https://nowhere', email: null }, 400, 'Nobody was sent'],
  ['PUT', '/documents', { as: 'ines@northlight.example', path: '', content: '' }, 422, 'a space'],
])('a terminal hears what was wrong with %s %s %j', async (method, path, body, status, reason) => {
  const answer = await send(method, path, body)
  expect(answer.status).toBe(status)
  expect(await answer.text()).toContain(reason)
})
