/*
 * Checks which clicks open a chat in a window of its own and what then becomes of the click. A
 * table of events runs against a stubbed bridge; a second test covers a missing bridge and a
 * window that fails to open.
 */
import { uniqueId } from '@shared/ids/uniqueId'
import { expect, it, vi } from 'vitest'
import { toast } from '@renderer/kit/toasts/toastStore'
import { openChatWindowOnModifierClick } from './chatWindow'

/**
 * Each call makes its own preventDefault spy, so the table rows do not count each other's calls.
 * The keys are spread last to override the false defaults.
 */
const click = (keys: { ctrlKey?: true; metaKey?: true } = {}, type = 'click') => ({
  type,
  ctrlKey: false,
  metaKey: false,
  preventDefault: vi.fn(),
  ...keys,
})
/**
 * Has to pass the UUID check in the function; the same id behind "local:" does not.
 */
const chat = uniqueId()

it.each([
  ['a click with Ctrl', click({ ctrlKey: true }), chat, true],
  ['a click with Cmd', click({ metaKey: true }), chat, true],
  ['a plain click', click(), chat, false],
  ['a right click with Ctrl', click({ ctrlKey: true }, 'contextmenu'), chat, true],
  ['a right click with Cmd', click({ metaKey: true }, 'contextmenu'), chat, false],
  ['a chat that nobody has sent yet', click({ ctrlKey: true }), `local:${chat}`, false],
])('opens a window of its own, or none, for %s', (_, event, id, isOpened) => {
  const open = vi.fn(() => Promise.resolve())
  expect(openChatWindowOnModifierClick({ chatWindow: { open } }, event, id)).toBe(isOpened)
  expect(open.mock.calls).toEqual(isOpened ? [[id]] : [])
  expect(event.preventDefault).toHaveBeenCalledTimes(isOpened ? 1 : 0)
})

it('leaves the click alone on a web page, and says when no window opens', async () => {
  const event = click({ ctrlKey: true })
  expect(openChatWindowOnModifierClick(undefined, event, chat)).toBe(false)
  const open = () => Promise.reject(new Error('No screen'))
  expect(openChatWindowOnModifierClick({ chatWindow: { open } }, event, chat)).toBe(true)
  // The function has already returned true when the rejection is handled, so the toast has to be
  // waited for.
  await vi.waitFor(() =>
    expect(toast.getToasts()).toMatchObject([{ message: 'Unable to open the Chat window.' }]),
  )
})
