import type { PageHost } from '@loomwell/desktop-host/page'
import { expect, it } from 'vitest'
import { createLoomwellBridge } from './loomwell'
import { createMeetingOverlayBridge } from './overlays'

function fakeHost() {
  const sent: unknown[][] = []
  const listeners: ((...payload: unknown[]) => void)[] = []
  const host: PageHost = {
    async request(...message) {
      sent.push(message)
      return { role: 'main' }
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
  expect(() => app.setTextScale(1.5)).toThrow('Unsupported text scale.')
  app.setTextScale(1.125)
  expect(sent).toEqual([['zoom', 1.125]])
})

it('announces finished answers only where the program shows them', async () => {
  const { host, sent } = fakeHost()
  const completion = { conversationId: 'c', assistantMessageId: 'm', accessToken: 't' }
  await createLoomwellBridge(host, 'Linux x86_64').app.notifyChatCompleted(completion)
  expect(sent).toEqual([])
  await createLoomwellBridge(host, 'MacIntel').app.notifyChatCompleted(completion)
  expect(sent).toEqual([['chat:completion-notification', completion]])
})

it('gives the page a start record that it cannot change', async () => {
  const { host } = fakeHost()
  const bootstrap = await createLoomwellBridge(host, 'Linux').documentWindow.getBootstrap()
  expect(Object.isFrozen(bootstrap)).toBe(true)
})
