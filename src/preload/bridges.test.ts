import type { PageHost } from '@loomwell/desktop-host/page'
import { isRecord } from '@shared/json/records'
import { expect, it, vi } from 'vitest'
import { createLoomwellBridge } from './loomwell'
import { createMeetingOverlayBridge } from './overlays'

function fakeHost(answer: (channel: string) => unknown = () => ({ role: 'main' })) {
  const sent: unknown[][] = []
  const listeners: ((...payload: unknown[]) => void)[] = []
  const host: PageHost = {
    async request(...message) {
      sent.push(message)
      return answer(message[0])
    },
    note: (...message) => void sent.push(message),
    on(_, listener) {
      listeners.push(listener)
      return () => void listeners.splice(listeners.indexOf(listener), 1)
    },
    pathOfFile: async () => '',
    setZoom: (factor) => void sent.push(['zoom', factor]),
  }
  return { host, sent, push: (payload: unknown) => listeners.forEach((hear) => hear(payload)) }
}

it('tells every five seconds that levels arrive, while all of them reach the meeting bar', () => {
  const { host, sent, push } = fakeHost()
  const levels: number[] = []
  let time = 0
  createMeetingOverlayBridge(host, () => time).onLevel((level) => levels.push(level))
  for (; time <= 10_000; time += 100) push(time)
  expect(levels).toHaveLength(101)
  expect(sent).toEqual(Array.from({ length: 3 }, () => ['meeting-overlay:level-received']))
})

it('offers three text sizes', () => {
  const { host, sent } = fakeHost()
  const { app } = createLoomwellBridge(host, 'Linux x86_64')
  sent.length = 0
  expect(() => app.setTextScale(1.5)).toThrow('Unsupported text scale.')
  app.setTextScale(1.125)
  expect(sent).toEqual([['zoom', 1.125]])
})

it('announces finished answers only where the program shows them', async () => {
  const { host, sent } = fakeHost()
  const completion = { conversationId: 'c', assistantMessageId: 'm', accessToken: 't' }
  const announcement = ['chat:completion-notification', completion]
  await createLoomwellBridge(host, 'Linux x86_64').app.notifyChatCompleted(completion)
  expect(sent).not.toContainEqual(announcement)
  await createLoomwellBridge(host, 'MacIntel').app.notifyChatCompleted(completion)
  expect(sent).toContainEqual(announcement)
})

it('gives the page a start record that it cannot change', async () => {
  const { host } = fakeHost()
  const bootstrap = await createLoomwellBridge(host, 'Linux').documentWindow.getBootstrap()
  expect(Object.isFrozen(bootstrap)).toBe(true)
})

it('asks ahead for what the page needs first, and again once that is out of date', async () => {
  const { host, sent, push } = fakeHost()
  const { instances } = createLoomwellBridge(host, 'Linux')
  const questions = () => sent.filter(([channel]) => channel === 'instances:list').length
  await instances.list()
  expect(questions()).toBe(1)
  await instances.list()
  expect(questions()).toBe(2)

  const later = createLoomwellBridge(host, 'Linux').instances
  push({})
  await later.list()
  expect(questions()).toBe(4)
})

it.each([
  ['main', 'asks ahead for the lists of the workspace, once', 1],
  ['chat', 'asks for no lists that a chat has no place for', 0],
])('in a %s window %s', async (role, _, asked) => {
  const answers: Record<string, unknown> = {
    'document-window:get-bootstrap': { role },
    'instances:getActiveSession': { accessToken: 't' },
  }
  const { host, sent } = fakeHost((channel) => answers[channel])
  const { invoke } = createLoomwellBridge(host, 'Linux')
  const list = 'loomwell_chat_conversation_list'
  const questions = () =>
    sent.filter(([, envelope]) => isRecord(envelope) && envelope.command === list).length
  await vi.waitFor(() => expect(questions()).toBe(asked))
  await invoke(list, { limit: 5, accessToken: 't' })
  expect(questions()).toBe(1)
  await invoke(list, { limit: 5, accessToken: 't' })
  expect(questions()).toBe(2)
})
