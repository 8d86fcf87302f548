/*
 * Checks the width rules of both panels: what becomes of a stored width, and how far a drag may go
 * in windows of different sizes. Storage is replaced by a plain object.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { readStoredWidth } from '@renderer/kit/controls/useResizablePanel'
import { chatSidebarWidth, documentReaderWidth } from './panelWidths'

afterEach(() => vi.unstubAllGlobals())

/**
 * Answers null for a missing key, as the real storage does.
 */
const stored = (values: Record<string, string>) =>
  vi.stubGlobal('localStorage', { getItem: (key: string) => values[key] ?? null })

// The older key counts only while the newer one is absent, so 450 wins over 400. A stored 1000 is
// cut to 500 for the sidebar, but stays for the reader, which has no `normalize`.
it.each([
  [chatSidebarWidth, {}, 325],
  [chatSidebarWidth, { 'loomwell.sidebarWidth': '400' }, 400],
  [chatSidebarWidth, { 'loomwell.sidebarWidth': '400', 'loomwell.chatSidebarWidth': '450' }, 450],
  [chatSidebarWidth, { 'loomwell.chatSidebarWidth': '1000' }, 500],
  [documentReaderWidth, {}, 360],
  [documentReaderWidth, { 'loomwell.documentReaderWidth': 'wide' }, 360],
  [documentReaderWidth, { 'loomwell.documentReaderWidth': '1000' }, 1000],
])('reads a width that was kept: %#', (panel, values, width) => {
  stored(values)
  expect(readStoredWidth(panel)).toBe(width)
})

// In a window of 800 at x = 400, the sidebar may have 800 - 520 = 280, which its minimum lifts to
// 325; the reader asks for 400 and gets 800 - 420 = 380.
it.each([
  ['to the right', 1000, 999, 480, 280],
  ['to the left', 1000, 0, 325, 580],
  ['in a small window', 800, 400, 325, 380],
  ['in a large one', 2400, 900, 500, 900],
])('leaves the page room when somebody drags %s', (_to, windowWidth, x, sidebar, reader) => {
  expect(chatSidebarWidth.widthAt(x, windowWidth)).toBe(sidebar)
  expect(documentReaderWidth.widthAt(x, windowWidth)).toBe(reader)
})
