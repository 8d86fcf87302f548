import type { PageHost } from '@loomwell/desktop-host/page'
import { expect, it } from 'vitest'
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

const LIST = 'loomwell_chat_conversation_list'
const WORDS = { limit: 5, accessToken: 't' }
const ROSTER = { activeId: 'i', activeIdentity: { id: 'u' }, activeAccessToken: 't' }

/** A page of the program whose first answers have come before its scripts. */
async function openPage(role: string) {
  const page = fakeHost((channel) => (channel === 'instances:list' ? ROSTER : { role }))
  const bridge = createLoomwellBridge(page.host, 'Linux')
  await new Promise(setImmediate)
  /** How often the program was asked on a channel, or for the list of chats. */
  const asked = (what: string) =>
    page.sent.filter((sent) => JSON.stringify(sent).includes(what)).length
  return { ...page, ...bridge, asked }
}

it('has asked for what the first screen shows, and gives each answer once', async () => {
  const { instances, drafts, invoke, asked } = await openPage('main')
  for (const times of [1, 2]) {
    await Promise.all([
      instances.list(),
      drafts.read({ instanceId: 'i', userId: 'u' }),
      invoke(LIST, WORDS),
    ])
    expect(['instances:list', 'drafts:read', LIST].map(asked)).toEqual([times, times, times])
  }
})

it('answers with nothing that has changed since, or that was asked in other words', async () => {
  const { instances, personalValues, invoke, push, asked } = await openPage('main')
  const news = { ...ROSTER, activeId: 'j' }
  push(news)
  expect(await instances.list()).toBe(news)
  await personalValues.read()
  expect(['instances:list', 'personalValues:read'].map(asked)).toEqual([1, 2])

  await invoke(LIST, { ...WORDS, accessToken: 'of another person' })
  await invoke('loomwell_pinned_apps_upsert', {})
  await invoke('loomwell_pinned_apps_list', { accessToken: 't' })
  expect([LIST, 'loomwell_pinned_apps_list'].map(asked)).toEqual([2, 2])
})

it('asks for no lists in a window that has no place for them', async () => {
  const { asked } = await openPage('chat')
  expect(asked(LIST)).toBe(0)
})
