/*
 * Tests the notifications that tell of finished chat answers, from the window's request to the
 * click that opens the conversation. Every test begins with a signed-in program on macOS and a
 * fresh deployment. Defaults in complete make a valid report, so each test spells out just what
 * differs.
 */
import { randomUUID } from 'node:crypto'
import type { SampleDeployment } from '@loomwell/sample-deployment'
import type { ChatCompletion } from '@shared/bridge'
import { beforeEach, expect, it, vi } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { createDataFolder, startTestProgram, type TestProgram } from '../testing/program'

let folder: string
let deployment: SampleDeployment
let program: TestProgram
let accessToken: string
beforeEach(async () => {
  vi.spyOn(console, 'info').mockImplementation(() => undefined)
  folder = createDataFolder()
  deployment = await startDeployment()
  program = await startTestProgram(folder, { platform: 'darwin' })
  await program.signIn(deployment, 'maria@northlight.example')
  accessToken = (await program.roster()).activeAccessToken ?? ''
})

/**
 * The default window is looked up at each call, so it follows windows that were opened or closed
 * in between.
 */
const complete = (completion: Partial<ChatCompletion> = {}, window = program.window()) =>
  window.request('chat:completion-notification', {
    conversationId: randomUUID(),
    assistantMessageId: randomUUID(),
    accessToken,
    ...completion,
  })
const shown = () => program.host.shownNotifications

it('tells of each answer once, and only what the main window of this session reports', async () => {
  const main = program.window()
  // An id in capital letters has to be accepted too.
  const assistantMessageId = randomUUID().toUpperCase()
  await complete({ assistantMessageId, conversationTitle: ' Names ' })
  await complete({ assistantMessageId })
  // A blank title falls back to "Chat completed", while " Names " above is trimmed.
  await complete({ conversationTitle: ' ' })
  await complete({ accessToken: 'another' })
  // Braces around the id make it invalid, so this report shows nothing.
  await complete({ conversationId: `{${randomUUID()}}` })
  await main.request('chat-window:open', randomUUID())
  // This report comes from the chat window just opened and is ignored for that reason alone.
  await complete({}, program.window())
  expect(shown().map(({ title, body }) => [title, body])).toEqual([
    ['Names', 'Your Loomwell response is ready.'],
    ['Chat completed', 'Your Loomwell response is ready.'],
  ])
})

it('opens the conversation in a new main window, as soon as its page listens', async () => {
  const conversationId = randomUUID()
  await complete({ conversationId })
  program.window().close()
  shown()[0]?.onClick?.()
  // The second click must add neither a message nor another grab for focus, as the expectations
  // below count one of each.
  shown()[0]?.onClick?.()
  const window = program.window()
  // The page does not listen yet, so the message has to wait for app:renderer-ready.
  expect(window.sent).toEqual([])
  window.note('app:renderer-ready')
  expect(window.sent).toEqual([
    [
      'chat:completion-notification-open',
      expect.objectContaining({ conversationId, accessToken, userId: expect.any(String) }),
    ],
  ])
  expect(program.host.log.of('app.stealFocus')).toHaveLength(1)
})

it('opens nothing once another deployment is in use', async () => {
  await complete()
  // Adding an instance puts it in use, so the click finds its conversation on a deployment that is
  // no longer active.
  await program.window().request('instances:add', { baseUrl: 'other.example' })
  program.window().close()
  shown()[0]?.onClick?.()
  expect(program.host.windows.all()).toEqual([])
})

it('takes the oldest notification back when there are more than a hundred', async () => {
  // Runs from 0 to 100 and so makes 101 notifications, one above the limit; just the first is
  // withdrawn.
  for (let answer = 0; answer <= 100; answer += 1) await complete()
  expect(shown().filter(({ isWithdrawn }) => isWithdrawn)).toEqual([shown()[0]])
})
