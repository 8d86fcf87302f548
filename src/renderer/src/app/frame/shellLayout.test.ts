import { expect, it } from 'vitest'
import { effectiveRightSlot, shellLayout } from './shellLayout'

const application = {
  id: 'launch board',
  documentId: null,
  path: 'engineering/Launch/Board.html',
  title: 'Launch board',
  icon: 'layout-dashboard',
  position: 0,
}

it.each([
  ['/', null, 'document'],
  ['/inbox', 'Inbox workspace', 'document'],
  ['/files', 'File browser workspace', 'none'],
  ['/workflows/7/runs/1', 'File browser workspace', 'none'],
  ['/files/deeper', null, 'document'],
  ['/dashboard/launch%20board', null, 'document'],
])('gives "%s" its room while a document is open', (path, pageLabel, rightSlot) => {
  expect(shellLayout(path, [application], true)).toMatchObject({ pageLabel, rightSlot })
})

it.each([
  ['/dashboard/launch%20board', 'launch board', application],
  ['/dashboard/another', 'another', undefined],
  ['/dashboard/%', '', undefined],
  ['/dashboard/', null, undefined],
])('finds in "%s" the application %j', (path, dashboardId, found) => {
  const layout = shellLayout(path, [application], false)
  expect([layout.dashboardId, layout.application]).toEqual([dashboardId, found])
})

it('shows one panel beside the page: agents at work before an e-mail, that before a document', () => {
  const open = { suppressed: false, emailOpen: true, documentOpen: true }
  expect(effectiveRightSlot({ ...open, chatRunOpen: true })).toBe('chat-run')
  expect(effectiveRightSlot(open)).toBe('email')
  expect(effectiveRightSlot({ ...open, emailOpen: false })).toBe('document')
})

it.each([
  ['/chat', 'chat-run'],
  ['/inbox', 'document'],
])('leaves the agents of a chat beside the chat: on "%s" there is the %s', (path, rightSlot) => {
  expect(shellLayout(path, [], true, true).rightSlot).toBe(rightSlot)
})
