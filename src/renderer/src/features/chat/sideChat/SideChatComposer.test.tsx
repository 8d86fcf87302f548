/*
 * Checks what becomes of the shared draft while a steering message is on its way. Both tests go
 * through one helper, which renders the composer over a store that reports a steerable, streaming
 * answer, sends a text with Enter and hands back the means to settle that send by hand. The draft
 * is read from the drafts object and not from the field, so that it can still be checked after the
 * composer is unmounted.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import { type PagePlatform, PlatformContext } from '@renderer/services/session/platform'
import { createOwnAttachments } from '../composer/attachments/attachmentStores'
import { createAttachmentQueue } from '../composer/attachments/createAttachmentQueue'
import { createDrafts } from '@renderer/services/drafts/createDrafts'
import { DraftsProvider } from '@renderer/services/drafts/useDraft'
import { AttachmentQueueProvider } from '../useChats'
import { EMPTY_SNAPSHOT, type ScopedChatSession } from './scopedChatTypes'
import { SideChatComposer } from './SideChatComposer'

const PATH = 'engineering/Plan.md'

/** Steers a running answer, whose deployment takes its time. */
function steer(text: string) {
  let resolve = () => {}
  let reject = (_failure: Error) => {}
  // The executor runs at once, so both placeholders above are replaced before a test can call
  // them.
  const promise = new Promise<void>((onDone, onFailure) => {
    resolve = onDone
    reject = onFailure
  })
  const store = createStore(() => ({
    ...EMPTY_SNAPSHOT,
    status: 'ready' as const,
    isStreaming: true,
    canSteer: true,
  }))
  const chat: Partial<ScopedChatSession> = {
    store,
    attachments: createOwnAttachments(),
    steer: vi.fn(() => promise),
  }
  const drafts = createDrafts()
  const queue = createAttachmentQueue({ connection: () => null })
  const { unmount } = render(
    <PlatformContext value={{} as PagePlatform}>
      <DraftsProvider value={drafts}>
        <AttachmentQueueProvider value={queue}>
          <SideChatComposer chat={chat as ScopedChatSession} path={PATH} title="Plan" />
        </AttachmentQueueProvider>
      </DraftsProvider>
    </PlatformContext>,
  )
  const field = screen.getByRole('textbox', { name: 'Ask about Plan' })
  const type = (value: string) => fireEvent.change(field, { target: { value } })
  type(text)
  fireEvent.keyDown(field, { key: 'Enter' })
  // The second Enter arrives while the first message is still pending and must not send it again.
  fireEvent.keyDown(field, { key: 'Enter' })
  expect(chat.steer).toHaveBeenCalledExactlyOnceWith(text, [])
  const draft = () => drafts.textOf(`document:${PATH}`)
  return { draft, type, unmount, answer: () => act(async () => resolve()), reject }
}

it('forgets what it has sent also when its document was left meanwhile', async () => {
  const { draft, unmount, answer } = steer('Shorter')
  unmount()
  // Nobody can send it once more from another window.
  expect(draft()).toBe('')
  await answer()
  expect(draft()).toBe('')
})

it('keeps what was written meanwhile, and what could not be sent', async () => {
  const sent = steer('Shorter')
  sent.type('Shorter, and')
  await sent.answer()
  expect(sent.draft()).toBe('Shorter, and')
  // Removes the first composer, because the next one has a field of the same name and getByRole
  // throws on two matches.
  cleanup()
  const refused = steer('Longer')
  await act(async () => refused.reject(new Error('Not now.')))
  expect([refused.draft(), screen.getByRole('alert').textContent]).toEqual(['Longer', 'Not now.'])
})
