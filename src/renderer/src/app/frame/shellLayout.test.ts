/*
 * Checks how an address, the pinned applications and the order of opening together give the
 * layout: the label of the page, the application found and the one panel beside it. Each table
 * looks at one of these, and all call the same pure function.
 */
import { expect, it } from 'vitest'
import { type OpenPanels, shellLayout } from './shellLayout'

/**
 * The id has a space, so addresses must carry it as %20 and the lookup has to decode it.
 */
const application = {
  id: 'launch board',
  documentId: null,
  path: 'engineering/Launch/Board.html',
  title: 'Launch board',
  icon: 'layout-dashboard',
  position: 0,
}

// A page without a label has room for the reader by default; /inbox has a label and room all the
// same, while /files has none.
it.each([
  ['/', null, 'document'],
  ['/inbox', 'Inbox workspace', 'document'],
  ['/files', 'File browser workspace', 'none'],
  ['/workflows/7/runs/1', 'File browser workspace', 'none'],
  ['/files/deeper', null, 'document'],
  ['/dashboard/launch%20board', null, 'document'],
])('gives "%s" its room while a document is open', (path, pageLabel, rightSlot) => {
  expect(shellLayout(path, [application], { document: 1 })).toMatchObject({ pageLabel, rightSlot })
})

// A lone % cannot be decoded and gives an empty id, which matches no application here; with
// nothing after the last slash the id is null.
it.each([
  ['/dashboard/launch%20board', 'launch board', application],
  ['/dashboard/another', 'another', undefined],
  ['/dashboard/%', '', undefined],
  ['/dashboard/', null, undefined],
])('finds in "%s" the application %j', (path, dashboardId, found) => {
  const layout = shellLayout(path, [application], {})
  expect([layout.dashboardId, layout.application]).toEqual([dashboardId, found])
})

// The highest number was opened last, and 0 means closed. With 1, 2 and 0 the email wins; on
// /inbox only the document counts, even against a 3.
it.each<[string, OpenPanels, string]>([
  ['/chat', { 'chat-run': 1, email: 2, document: 3 }, 'document'],
  ['/chat', { 'chat-run': 1, email: 2, document: 0 }, 'email'],
  ['/chat', { 'chat-run': 3, email: 2, document: 1 }, 'chat-run'],
  ['/inbox', { 'chat-run': 3, email: 2, document: 1 }, 'document'],
  ['/inbox', { 'chat-run': 3, email: 2 }, 'none'],
])('shows beside "%s" what belongs there and was opened last: %j', (path, panels, rightSlot) => {
  expect(shellLayout(path, [], panels).rightSlot).toBe(rightSlot)
})
