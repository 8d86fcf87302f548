/*
 * Plays the speech bridge with a fake whose listener the test calls itself, and checks which
 * events reach the store and `onText`. Events carry a generation and a session, and those of a
 * former registration or another session must change nothing.
 */
import { expect, it, vi } from 'vitest'
import { createCalendarSpeech } from './createCalendarSpeech'

it('takes what the keys for dictation bring, but nothing that belongs to another moment', () => {
  let tell = (_event: unknown) => {}
  const registerConversation = vi.fn(async (_generation: string | null) => {})
  const speech = {
    registerConversation,
    conversationAction: vi.fn(async () => undefined),
    onEvent(_name: string, listener: (event: unknown) => void) {
      tell = listener
      return () => {}
    },
  }
  // `start` registers only when the document has the focus.
  vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  const onText = vi.fn()
  const { start, store } = createCalendarSpeech(speech, onText)
  const end = start()
  const former = registerConversation.mock.lastCall?.[0]
  // A second focus registers anew, which makes the first generation the former one.
  window.dispatchEvent(new Event('focus'))
  const generation = registerConversation.mock.lastCall?.[0]
  const hear = (type: string, more: object = {}) =>
    tell({ type, generation, sessionId: 'keys', ...more })

  hear('recording', { generation: former })
  expect(store.getState().phase).toBe('idle')
  hear('recording')
  hear('partial', { revision: 2, text: 'Move my 3pm' })
  // Dropped because revision 2 was already heard; the next one is newer but belongs to another
  // session.
  hear('partial', { revision: 1, text: 'Move' })
  hear('partial', { revision: 3, text: 'Other words', sessionId: 'other' })
  expect(store.getState()).toMatchObject({ phase: 'recording', text: 'Move my 3pm' })
  hear('final', { text: 'Move my 3pm to Friday' })
  // The first final has ended the capture, so its repetition is not handed on.
  hear('final', { text: 'Move my 3pm to Friday' })
  expect(onText.mock.calls).toEqual([['Move my 3pm to Friday']])

  hear('recording')
  // Losing the focus leaves no generation to match, so the late final goes nowhere.
  window.dispatchEvent(new Event('blur'))
  hear('final', { text: 'Dropped' })
  expect(store.getState().phase).toBe('idle')
  expect(onText).toHaveBeenCalledOnce()
  end()
})
