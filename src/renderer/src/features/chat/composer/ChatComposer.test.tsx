/*
 * Drives the composer through the page as a person would, with keys, clicks, drags and speech, and
 * checks what reaches its owner. `compose` renders it under an owner that keeps drafts in a map,
 * and `desktop` stands in for the bridge where a test needs speech or folders. The small helpers
 * look elements up anew at each call, so they stay right after a redraw.
 */
import type { ConnectPreparedResult, LocalBridgeConnectionStatus } from '@shared/bridge'
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { useState } from 'react'
import { beforeEach, expect, it, vi } from 'vitest'
import { painted } from '@renderer/kit/lib/nextFrame'
import { type PagePlatform, PlatformContext } from '@renderer/services/session/platform'
import type { Update } from '../threads/chatSessionTypes'
import { AttachmentQueueProvider } from '../useChats'
import { createOwnAttachments } from './attachments/attachmentStores'
import { createAttachmentQueue } from './attachments/createAttachmentQueue'
import { ChatComposer } from './ChatComposer'
import type { ChatComposerProps } from './composerTypes'

// The id is that of the model which `desktop` lists as ready.
beforeEach(() => localStorage.setItem('loomwell.speech.model.v1', 'small'))
/** The speech engine and the folders of this computer, answered by the test. */
function desktop() {
  // Holds one listener for each event name; a later subscription to the same name replaces the
  // earlier one.
  const listeners = new Map<string, (payload: unknown) => void>()
  const speech = {
    listModels: vi.fn(async () => ({ models: [{ id: 'small', state: 'ready' }] })),
    setSelectedModel: vi.fn(async () => {}),
    preload: vi.fn(async () => {}),
    startRecording: vi.fn(async () => {}),
    stopRecording: vi.fn(async () => ({ text: '' })),
    cancel: vi.fn(async () => {}),
    onEvent(name: string, listener: (payload: unknown) => void) {
      listeners.set(name, listener)
      return () => void listeners.delete(name)
    },
  }
  const localBridge = {
    listShortcuts: vi.fn(async () => [
      { id: 'site', name: 'launch-site', path: '/home/launch-site' },
    ]),
    removeShortcut: vi.fn(async () => {}),
    status: vi.fn(async (): Promise<LocalBridgeConnectionStatus | null> => null),
    disconnect: vi.fn(async () => {}),
  }
  // Wrapped in `act`, so that what the listener changes is on the page when this returns. Without
  // a listener for "text" it does nothing.
  const say = (text: string) => act(() => listeners.get('text')?.({ text }))
  return { speech, localBridge, say }
}

interface Options {
  props?: Partial<ChatComposerProps>
  bridge?: object
}

/** A composer whose owner keeps one draft for each chat, and empties it when a message is taken. */
async function compose({ props, bridge }: Options = {}) {
  const drafts = new Map<string, string>()
  const submitChat = vi.fn<ChatComposerProps['submitChat']>(() => true)
  // React does not watch the map of drafts. `Owner` puts its own redraw here each time it renders,
  // and `write` calls it after each change.
  let redraw = () => {}
  // An update may be a function of the draft. It gets what the map holds at that moment, or an
  // empty text for a chat without a draft, and not what was last drawn.
  const write = (key: string, draft: Update<string>) => {
    const before = drafts.get(key) ?? ''
    drafts.set(key, typeof draft === 'string' ? draft : draft(before))
    redraw()
  }
  const queue = createAttachmentQueue({ connection: () => null })
  function Owner({ chatKey, ...others }: Partial<ChatComposerProps>) {
    const [, setCount] = useState(0)
    redraw = () => setCount((count) => count + 1)
    return (
      <ChatComposer
        chatKey={chatKey ?? 'first'}
        draft={drafts.get(chatKey ?? 'first') ?? ''}
        onDraftChange={write}
        submitChat={submitChat}
        {...props}
        {...others}
      />
    )
  }
  // Only the bridge is given. When a test passes none, the composer shows no microphone.
  const platform = { bridge } as unknown as PagePlatform
  const page = (others?: Partial<ChatComposerProps>) => (
    <PlatformContext value={platform}>
      <AttachmentQueueProvider value={queue}>
        <Owner {...others} />
      </AttachmentQueueProvider>
    </PlatformContext>
  )
  const { rerender, unmount } = render(page())
  // The focus may arrive after the first render. Waiting until something holds it keeps a late
  // focus from disturbing the steps of a test.
  await waitFor(() => expect(document.activeElement).not.toBe(document.body))
  return {
    drafts,
    submitChat,
    unmount,
    // Draws the same tree again, so the composer stays mounted and keeps its state. These props
    // are spread last and win over those given to `compose`.
    change: (others: Partial<ChatComposerProps>) => rerender(page(others)),
  }
}

const field = () => screen.getByRole<HTMLTextAreaElement>('textbox')
const type = (value: string) => fireEvent.change(field(), { target: { value } })
const press = (key: string, more?: object) => fireEvent.keyDown(field(), { key, ...more })
const button = (name: string | RegExp) => screen.getByRole('button', { name })

// Ctrl with Alt counts as a plain Enter, since keyboards with AltGr can report that key as both.
// Key code 229 is what browsers give for a key that an input method is handling.
it.each([
  ['Enter', {}, 'sends'],
  ['Enter', { metaKey: true }, 'steers'],
  ['Enter', { ctrlKey: true }, 'steers'],
  ['Enter', { ctrlKey: true, altKey: true }, 'sends'],
  ['Enter', { shiftKey: true }, 'writes on'],
  ['Enter', { isComposing: true }, 'writes on'],
  ['Enter', { keyCode: 229 }, 'writes on'],
])('%s with %j %s', async (key, more, outcome) => {
  const { submitChat } = await compose()
  type(' Is it on track? ')
  // `fireEvent` returns false when the default was prevented. True means that the browser still
  // gets the Enter and can begin a new line.
  const isDefault = press(key, more)
  expect(isDefault).toBe(outcome === 'writes on')
  expect(submitChat.mock.calls.map(([{ prompt, steer }]) => [prompt, steer])).toEqual(
    outcome === 'writes on' ? [] : [['Is it on track?', outcome === 'steers']],
  )
})

it('leaves the focus to whoever writes elsewhere when it shows late, until another chat is opened', async () => {
  const search = document.body.appendChild(document.createElement('input'))
  search.focus()
  const { change } = await compose()
  // Gives a focus that comes late the time to happen, so that the next check would notice it.
  await painted()
  expect(document.activeElement).toBe(search)
  // Opening another chat is a deliberate act, so here the composer does take the focus from the
  // search field.
  change({ chatKey: 'second' })
  await waitFor(() => expect(document.activeElement).toBe(screen.getByLabelText('Ask Loomwell')))
})

it('sends what hangs on a message with it, and nothing while a file is missing', async () => {
  const list = [
    { id: 'a', filename: 'Review', status: 'ready' as const, promptContent: 'Use the workflow.' },
  ]
  const store = createOwnAttachments()
  const { submitChat, change } = await compose({ props: { files: { list, store } } })
  type('Begin')
  press('Enter')
  // The content of the ready file follows the text after a blank line.
  expect(submitChat.mock.calls[0]?.[0].prompt).toBe('Begin\n\nUse the workflow.')
  // One failed file beside a ready one holds the whole message back, so the count below stays at
  // one.
  change({ files: { list: [...list, { id: 'b', filename: 'a.pdf', status: 'failed' }], store } })
  press('Enter')
  expect(submitChat).toHaveBeenCalledOnce()
})

it('lets people go on writing after they picked or removed a file', async () => {
  const store = createOwnAttachments()
  store.write([{ id: 'a', filename: 'a.pdf', status: 'failed' }])
  // The list is read once and passed as a prop. The removal is therefore checked in the store and
  // not on the page.
  await compose({ props: { files: { list: store.read(), store } } })
  const remove = button('Remove a.pdf')
  // `fireEvent.click` does not move the focus as a real click may. Without this line the field
  // could have kept it all along, and the check below would prove nothing.
  remove.focus()
  fireEvent.click(remove)
  expect(store.read()).toEqual([])
  expect(document.activeElement).toBe(field())
  fireEvent.click(button('Composer options'))
  fireEvent.click(button('Upload files'))
  expect(document.activeElement).toBe(field())
})

it('takes the hint for files away when their drag ended without a word', async () => {
  await compose({ props: { files: { list: [], store: createOwnAttachments() } } })
  const dataTransfer = { files: [], items: [], types: ['Files'] }
  fireEvent.dragEnter(field(), { dataTransfer })
  screen.getByText('Drop files to attach them')
  // Browsers send no pointer moves during a drag, so one that arrives means that the drag is over,
  // even if no "dragleave" or "drop" was seen.
  fireEvent.pointerMove(window)
  expect(screen.queryByText('Drop files to attach them')).toBeNull()
})

it('runs a command that is chosen with the arrow keys, and keeps what is typed meanwhile', async () => {
  let finish = () => {}
  // Stays pending until the test calls `finish`, so that there is time to type while the command
  // runs.
  const onCompact = vi.fn(() => new Promise<void>((resolve) => (finish = resolve)))
  const { drafts, submitChat } = await compose({ props: { commands: { onCompact } } })
  type('/')
  press('ArrowUp')
  // The first Enter completes the chosen suggestion. Of the next two, one runs the command and the
  // other is ignored, because the command is still running.
  press('Enter')
  expect(field().value).toBe('/compact')
  press('Enter')
  press('Enter')
  type('And what of the plug?')
  await act(async () => finish())
  // One call, with null as its argument: nothing was written after the command.
  expect(onCompact.mock.calls).toEqual([[null]])
  expect(drafts.get('first')).toBe('And what of the plug?')

  // No handler for this command was passed to the composer, so it answers with an alert and does
  // not send the words as a message.
  type('/thinking')
  press('Enter')
  expect((await screen.findByRole('alert')).textContent).toContain(
    'only be toggled in the main chat',
  )
  expect(submitChat).not.toHaveBeenCalled()
})

it('holds messages back while the approve mode changes, and leaves the list open when that fails', async () => {
  let fail = () => {}
  // The change neither succeeds nor fails until `fail` is called, which keeps the chat in the
  // state between two modes.
  const onChange = () => new Promise((_, reject) => (fail = () => reject(new Error('No'))))
  const { submitChat } = await compose({ props: { approval: { mode: 'manual', onChange } } })
  type('Begin')
  fireEvent.click(button(/Approve mode/))
  fireEvent.click(screen.getByRole('option', { name: /Full access/ }))
  press('Enter')
  expect(submitChat).not.toHaveBeenCalled()
  await act(async () => fail())
  // An option can be found only while the list is showing, so this checks both that the list is
  // open and that the old mode is selected again.
  expect(screen.getByRole('option', { selected: true }).textContent).toContain('Manual')
  // The failed change no longer holds messages back, so the same draft goes out now.
  press('Enter')
  expect(submitChat).toHaveBeenCalledOnce()
})

it('writes what was said into the chat where it was said', async () => {
  const bridge = desktop()
  const { drafts, change } = await compose({ bridge })
  type('The plug  ')
  const start = await screen.findByRole('button', { name: 'Start dictation' })
  // A second press must not end the recording that the first one begins.
  fireEvent.click(start)
  fireEvent.click(start)
  fireEvent.click(await screen.findByRole('button', { name: 'Stop recording' }))
  // The other chat is opened before any words arrive, so they have to be written under the key of
  // the chat where the recording began.
  change({ chatKey: 'second' })
  bridge.say(' passes its test ')
  // The two spaces after "plug" and the one before "passes" become one, and the space at the end
  // goes. The second chat has no entry at all.
  expect(Object.fromEntries(drafts)).toEqual({ first: 'The plug passes its test' })
  expect(bridge.speech.startRecording).toHaveBeenCalledOnce()
  expect(bridge.speech.cancel).not.toHaveBeenCalled()
})

// The last column tells how often the engine is asked to cancel: not at all when the microphone is
// already in use, once for the other two failures. The last row shows a raw message being replaced
// by words for people.
it.each([
  ['Linux', 'The microphone is already in use.', 'The microphone is already in use.', 0],
  ['Linux', 'No microphone is connected.', 'No microphone is connected.', 1],
  ['Macintosh', 'Permission denied', "Couldn't access the microphone.", 1],
])('on %s, when %s, says “%s”', async (system, failure, words, cancelled) => {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(system)
  const bridge = desktop()
  bridge.speech.startRecording.mockRejectedValue(new Error(failure))
  await compose({ bridge })
  fireEvent.click(await screen.findByRole('button', { name: 'Start dictation' }))
  expect((await screen.findByRole('alert')).textContent).toContain(words)
  expect(bridge.speech.cancel).toHaveBeenCalledTimes(cancelled)
})

it('never leaves a microphone recording without its button, and keeps what was said', async () => {
  const bridge = desktop()
  bridge.speech.stopRecording.mockResolvedValue({ text: 'The plug passes.' })
  const { drafts, unmount } = await compose({ bridge })
  fireEvent.click(await screen.findByRole('button', { name: 'Start dictation' }))
  await screen.findByRole('button', { name: 'Stop recording' })
  unmount()
  // The owner is gone by now, but the map outlives it, so the words can still be found there.
  await vi.waitFor(() => expect(drafts.get('first')).toBe('The plug passes.'))
})

/**
 * Its conversation is the "q1" that the test below opens.
 */
const connection: LocalBridgeConnectionStatus = {
  id: 'c1',
  conversation_id: 'q1',
  host_id: 'h1',
  folder_handle_id: 'f1',
  device_name: 'Desk',
  folder_name: 'launch-site',
  protocol_version: 2,
  active: true,
  expires_at: '2027-01-01T00:00:00Z',
}

it('keeps showing the folder that agents reach while nobody can tell, until it is removed', async () => {
  const bridge = desktop()
  // The first question about the connection fails. That must not be taken for an answer that there
  // is no folder.
  bridge.localBridge.status.mockRejectedValueOnce(new Error('Offline'))
  // Only the first attempt to disconnect fails; the second gets the default, which succeeds.
  bridge.localBridge.disconnect.mockRejectedValueOnce(new Error('Offline'))
  const onConnectionChange = vi.fn()
  const onSetup = async (): Promise<ConnectPreparedResult | null> => null
  const localFolder = {
    hasMessages: false,
    pending: false,
    connection,
    onConnectionChange,
    onSetup,
  }
  await compose({ bridge, props: { localFolder: { ...localFolder, conversationId: 'q1' } } })
  await waitFor(() => expect(bridge.localBridge.status).toHaveBeenCalledWith('q1'))
  fireEvent.click(button('Remove local folder'))
  await screen.findByText('Could not remove this folder. Try again.')
  // While the folder could not be removed, the owner must not be told that it is gone.
  expect(onConnectionChange).not.toHaveBeenCalled()
  fireEvent.click(button('Remove local folder'))
  // The focus is back in the field right after the click, without waiting for the folder to be
  // disconnected.
  expect(document.activeElement).toBe(field())
  await waitFor(() => expect(onConnectionChange).toHaveBeenCalledWith('q1', null))
})

it('offers saved folders in a panel of its own, inside the options', async () => {
  const bridge = desktop()
  // The failure comes as an error in the result and not as a rejected promise, so the panel has to
  // read it from there.
  const onSetup = vi.fn(async () => ({
    conversation: null,
    connection: null,
    shortcut: null,
    error: 'The folder is gone.',
  }))
  const localFolder = { conversationId: null, hasMessages: false, pending: false, connection: null }
  await compose({
    bridge,
    props: {
      files: { list: [], store: createOwnAttachments() },
      localFolder: { ...localFolder, onConnectionChange: vi.fn(), onSetup },
    },
  })
  fireEvent.click(button('Composer options'))
  fireEvent.keyDown(button('Upload files'), { key: 'ArrowDown' })
  expect(document.activeElement).toBe(button('Computer'))
  fireEvent.click(button('Computer'))
  const saved = await screen.findByRole('button', { name: 'Add launch-site' })
  fireEvent.keyDown(screen.getByLabelText('Search folders'), { key: 'ArrowDown' })
  expect(document.activeElement).toBe(button('Add Folder'))
  // A real click begins with a press, and a press inside the inner panel must not close it. If it
  // did, the button would not be found on the next line.
  fireEvent.pointerDown(saved)
  fireEvent.click(button('Add launch-site'))
  // The shortcut is shown by its name, "launch-site", but handed over by its id, "site".
  expect(onSetup).toHaveBeenCalledWith('site')
  expect((await screen.findByRole('alert')).textContent).toBe('The folder is gone.')
  expect(screen.queryByRole('dialog', { name: 'Local folders' })).toBeNull()
  // Escape leaves no dialog open and returns the focus to the button that opened the options.
  fireEvent.keyDown(document.activeElement ?? document.body, { key: 'Escape' })
  expect(screen.queryByRole('dialog')).toBeNull()
  expect(document.activeElement).toBe(button('Composer options'))
})
