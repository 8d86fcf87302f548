/*
 * Plays through what becomes of a message whose sending brought no answer, with the real
 * `createDrafts` and a keeper that lies in the page. `loseAnswer` makes the starting point: a
 * field that still holds "Yes" and the list of keys used so far. Each test then changes what the
 * chat shows, or opens the field anew, and sends again. Whether the key is the first one tells if
 * the words counted as the same message.
 */
import { act, renderHook } from '@testing-library/react'
import type { Session } from '@shared/session'
import { expect, it, vi } from 'vitest'
import { createDrafts } from './createDrafts'
import { createPageDraftKeeper } from './draftKeeper'
import { DraftsProvider } from './useDraft'
import { useMessageDraft } from './useMessageDraft'

const session = { instanceId: 'one', userId: 'ann' } as Session
/**
 * Ids are positions, so `said('Yes', 'Yes')` is the earlier `said('Yes')` with a new message "1"
 * after the known "0".
 */
const said = (...texts: string[]) => texts.map((text, index) => ({ id: `${index}`, text }))

interface Shown {
  conversation: string
  /** Null while the chat is still being read. */
  requests: ReturnType<typeof said> | null
}

/** Somebody writes "Yes" to a chat where it was said before, and hears nothing. */
async function loseAnswer(known: Shown['requests'] = said('Yes')) {
  const keeper = createPageDraftKeeper()
  const sent: string[] = []
  const onArrived = vi.fn()
  // Each call makes new drafts over the same keeper, so a second one stands for the program after
  // a restart.
  async function open(requests: Shown['requests'], conversation = 'a chat') {
    const drafts = createDrafts({ keeper })
    drafts.enter(session)
    const { result, rerender } = renderHook(
      (shown: Shown) => useMessageDraft('builder', { ...shown, onArrived }),
      {
        initialProps: { requests, conversation },
        wrapper: ({ children }) => <DraftsProvider value={drafts}>{children}</DraftsProvider>,
      },
    )
    // The keeper is read asynchronously; before `isRead` the field could look empty although
    // something is kept for it.
    await act(() => vi.waitFor(() => expect(drafts.store.getState().isRead).toBe(true)))
    return {
      text: () => result.current.text,
      show: (now: string[], chat = 'a chat') =>
        rerender({ requests: said(...now), conversation: chat }),
      // Writing and sending need an `act` each: `send` takes the text of the render it came from,
      // so `result.current` has to be fetched again after the new text was rendered.
      async say(text: string, isTaken = true) {
        act(() => result.current.write(text))
        await act(() =>
          result.current.send(async (_, key) => {
            sent.push(key)
            return isTaken
          }),
        )
      },
    }
  }
  const field = await open(known)
  await field.say('Yes', false)
  expect(field.text()).toBe('Yes')
  // The first key belongs to the lost attempt, the last one to the latest.
  return { field, open, onArrived, isSame: () => sent.at(-1) === sent[0] }
}
type Lost = Awaited<ReturnType<typeof loseAnswer>>

// The last row gets a new key because `send` forgets other messages before it delivers, whether or
// not the new one is then taken.
it.each<[meanwhile: string, isSame: boolean, act: (lost: Lost) => unknown]>([
  ['nothing', true, () => {}],
  ['its chat was shown with it', false, ({ field }) => field.show(['Yes', 'Yes'])],
  ['its chat was shown without it', true, ({ field }) => field.show(['Yes'])],
  ['something else was said', false, ({ field }) => field.say('No')],
  ['something else was said in vain', false, ({ field }) => field.say('No', false)],
])('takes the same words for the same message after %s: %s', async (_, isSame, happen) => {
  const lost = await loseAnswer()
  await happen(lost)
  await lost.field.say('Yes')
  expect(lost.isSame()).toBe(isSame)
  expect(lost.field.text()).toBe('')
})

// With null requests the message has no `after` to be compared with, so it is only remembered in
// the hook and never matched against the chat.
it('takes no older message for one that was sent before its chat had opened', async () => {
  const { field, isSame } = await loseAnswer(null)
  field.show(['Yes'])
  expect(field.text()).toBe('Yes')
  await field.say('Yes')
  expect([isSame(), field.text()]).toEqual([true, ''])
})

it('empties the field once its chat shows the message, also after the program was closed', async () => {
  const { field, open, onArrived } = await loseAnswer()
  // The same was said in another chat that shares the draft.
  field.show(['Hello', 'Yes'], 'another chat')
  expect(field.text()).toBe('Yes')
  // The kept message was sent after "0", so the "Yes" with id "1" counts as its arrival.
  const later = await open(said('Yes', 'Yes'))
  expect(later.text()).toBe('')
  expect(onArrived).toHaveBeenCalledOnce()
})
