/*
 * Checks that followWorkspace starts with the older protocol when the deployment is slow to
 * answer, then subscribes anew with the newer one without losing its place.
 */
import { createTestClock } from '@shared/testing/testClock'
import { testSession } from '@shared/testing/testSession'
import { createWorkspaceEvents } from '@renderer/services/loomwell/workspaceEvents'
import { runWebCommand } from '@renderer/services/loomwell/webCommands'
import { startSocketServer } from '@renderer/services/sockets/testing/socketServer'
import { afterEach, expect, it, vi } from 'vitest'
import { followWorkspace } from './sessionStreams'

const server = await startSocketServer()
afterEach(async () => {
  vi.unstubAllGlobals()
  await server.stop()
})

it('listens by the newer protocol as soon as a slow deployment says that it speaks it', async () => {
  const clock = createTestClock()
  // The request for the capabilities stays open until the test calls answer.
  let answer = (_: Response) => {}
  vi.stubGlobal('fetch', () => new Promise<Response>((resolve) => (answer = resolve)))
  const life = new AbortController()
  const session = { ...testSession(server.apiBase), signal: life.signal }
  const { openSocket } = server
  const platform = {
    clock,
    openSocket,
    events: createWorkspaceEvents(),
    webCommands: runWebCommand,
  }
  const following = followWorkspace(platform, session)
  // Uses up the whole PROTOCOL_WAIT_MS, so the first subscription goes out without a
  // workflow_protocol.
  await clock.advance(5000)
  const first = await server.accept()
  expect(await first.next()).not.toHaveProperty('workflow_protocol')
  first.send({ channel: 'notifications', type: 'created', cursor: 5 })
  const heard = new Promise((resolve) => platform.events.onNotificationFrame(resolve))
  // The second subscription may only begin once cursor 5 has been heard; both share one cursors
  // object, so it resumes from there.
  await heard

  answer(Response.json({ workflowTriggersV3: true }))
  await following
  expect(await (await server.accept()).next()).toMatchObject({
    workflow_protocol: 3,
    cursors: { notifications: 5 },
  })
  life.abort()
})
