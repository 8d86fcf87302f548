import type { Editor } from '@tiptap/core'
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { beforeAll, beforeEach, expect, it } from 'vitest'
import { uniqueId } from '@shared/ids/uniqueId'
import { isRecord } from '@shared/json/records'
import { createTestClock } from '@shared/testing/testClock'
import { type Clock, systemClock } from '@shared/time/clock'
import { ConnectionContext } from '@renderer/services/session/connection'
import type { WebCommands } from '@renderer/services/loomwell/transport'
import { testConnection } from '@renderer/services/session/testing/signIn'
import { MarkdownDocumentView } from './MarkdownDocumentView'
import { savedTimeText } from '../toolbar/savedTimeText'

const TEXT = 'First line\nwrapped by hand\n\n* [[Plan]]\n'

let stored: string
/** How many more writes are refused. */
let refusals: number
/** Images are stored after this. */
let imagesMayArrive: Promise<unknown>

beforeAll(() => import('../editor'), 30_000)
beforeEach(() => {
  stored = TEXT
  refusals = 0
  imagesMayArrive = Promise.resolve()
})
/** A deployment that keeps one document. */
const answer: WebCommands = async (_, command, args) => {
  switch (command) {
    case 'loomwell_knowledge_document_update_content':
      if (refusals > 0) {
        refusals -= 1
        throw new Error('Not now')
      }
      stored = String(args['content'])
      return { status: 'committed', revision: uniqueId(), content: stored }
    case 'loomwell_document_image_upload': {
      await imagesMayArrive
      const name = isRecord(args['file']) ? args['file']['name'] : ''
      if (name === 'broken.png') throw new Error('Broken')
      return { asset_id: 'image', name }
    }
    default:
      return { conflicts: [] }
  }
}

function open(clock: Clock = systemClock, content = TEXT) {
  const life = new AbortController()
  const connection = testConnection(
    {
      instanceId: uniqueId(),
      apiBase: 'https://loomwell.example/v1',
      userId: 'maria',
      accessToken: () => 'token',
      signal: life.signal,
    },
    { webCommands: answer, clock },
  )
  const document = { id: uniqueId(), path: 'notes/plan.md', content, revision: '1' }
  const view = (canEdit: boolean) => (
    <ConnectionContext value={connection}>
      <MarkdownDocumentView document={document} canEdit={canEdit} />
    </ConnectionContext>
  )
  const { rerender } = render(view(true))
  return { setCanEdit: (canEdit: boolean) => rerender(view(canEdit)), connection }
}

async function startEditing(): Promise<Editor> {
  fireEvent.click(screen.getByRole('button', { name: 'Edit' }))
  const content: HTMLElement & { editor?: Editor } = await screen.findByLabelText('Markdown editor')
  if (!content.editor) throw new Error('The text has no editor.')
  return content.editor
}

const type = (editor: Editor, words: string) =>
  act(() => void editor.chain().insertContentAt(1, words).run())

it('saves what is typed, and nothing else', async () => {
  open()
  type(await startEditing(), 'Zebra ')
  expect(screen.getByText('Unsaved changes')).toBeTruthy()
  await screen.findByText('Saved just now')
  expect(stored.replace('Zebra ', '')).toBe(TEXT)
  fireEvent.click(screen.getByRole('button', { name: 'Done editing' }))
  expect(await screen.findByRole('button', { name: 'Edit' })).toBeTruthy()
  expect(screen.getByText(/Zebra/)).toBeTruthy()
})

it('shows and edits a text that is too complex to draw as it is stored', async () => {
  const text = `${'> '.repeat(200)}deep\r\n[[${'['.repeat(5000)}`
  open(systemClock, text)
  expect(screen.getByLabelText('Markdown source').textContent).toBe(text)
  fireEvent.click(screen.getByRole('button', { name: 'Edit' }))
  const field = await screen.findByRole('textbox', { name: 'Markdown source' })
  fireEvent.change(field, { target: { value: `${text.replace('\r', '')} Zebra` } })
  fireEvent.click(screen.getByRole('button', { name: 'Done editing' }))
  await waitFor(() => expect(stored).toBe(`${text} Zebra`))
})

it('stays open with its words while they cannot be stored', async () => {
  refusals = 1
  open()
  type(await startEditing(), 'Zebra ')
  fireEvent.click(screen.getByRole('button', { name: 'Done editing' }))
  expect(await screen.findByRole('alert')).toBeTruthy()
  expect(screen.getByLabelText('Markdown editor').textContent).toContain('Zebra')
  fireEvent.click(screen.getByRole('button', { name: 'Done editing' }))
  await screen.findByRole('button', { name: 'Edit' })
  expect(stored).toContain('Zebra')
})

it('writes at once when there is a network again', async () => {
  refusals = 1
  open(createTestClock())
  type(await startEditing(), 'Zebra ')
  fireEvent.click(screen.getByRole('button', { name: 'Done editing' }))
  await screen.findByRole('alert')
  act(() => void window.dispatchEvent(new Event('online')))
  await waitFor(() => expect(stored).toContain('Zebra'))
})

it('keeps unsaved words while the person may not write', async () => {
  const { setCanEdit } = open()
  type(await startEditing(), 'Zebra ')
  setCanEdit(false)
  await screen.findByText('Unsaved changes are kept in this session because write access changed.')
  setCanEdit(true)
  await startEditing()
  expect(screen.getByLabelText('Markdown editor').textContent).toContain('Zebra')
  fireEvent.click(screen.getByRole('button', { name: 'Done editing' }))
  await waitFor(() => expect(stored).toContain('Zebra'))
})

it('lets people write on while their access is checked, and hides when that takes long', async () => {
  const { connection } = open()
  const editor = await startEditing()
  const tell = (status: 'pending' | 'hidden' | 'allowed') =>
    act(() => {
      const check = { path: 'notes/plan.md', accessChange: 1, status }
      connection.events.dispatchDocumentAccessCheck(check)
    })
  const isInSight = () => editor.view.dom.closest('[hidden], [inert]') === null
  tell('pending')
  type(editor, 'Zebra ')
  expect(isInSight()).toBe(true)
  tell('hidden')
  expect(screen.getByText('Checking current document access…')).toBeTruthy()
  expect([isInSight(), stored]).toEqual([false, TEXT])
  tell('allowed')
  expect(isInSight()).toBe(true)
  await waitFor(() => expect(stored).toContain('Zebra'))
})

it('has its caret where the person left it when editing goes on', async () => {
  const { setCanEdit } = open()
  const editor = await startEditing()
  act(() => void editor.commands.setTextSelection(4))
  setCanEdit(false)
  setCanEdit(true)
  expect((await startEditing()).state.selection.head).toBe(4)
})

it('lets a refused link be corrected where it was typed', async () => {
  open()
  const editor = await startEditing()
  act(() => void editor.commands.setTextSelection({ from: 1, to: 6 }))
  const toolbar = within(screen.getByRole('group', { name: 'Document formatting' }))
  fireEvent.click(toolbar.getByRole('button', { name: 'Link' }))
  const field = screen.getByLabelText('Link URL')
  const apply = (value: string) => {
    fireEvent.change(field, { target: { value } })
    fireEvent.click(screen.getByRole('button', { name: 'Apply link' }))
  }
  apply('javascript:run()')
  await new Promise(requestAnimationFrame)
  expect(screen.getByText('Enter a valid link URL.')).toBeTruthy()
  expect(document.activeElement).toBe(field)
  apply(' https://loomwell.example ')
  await waitFor(() => expect(stored).toContain('[First](https://loomwell.example) line'))
})

const image = (name: string) => new File([new Uint8Array([1])], name, { type: 'image/png' })
const drop = (files: File[]) =>
  fireEvent.drop(screen.getByLabelText('Markdown editor'), {
    dataTransfer: { files, items: [], types: ['Files'] },
  })

it('ends only when a dropped image is in the text', async () => {
  let arrive = () => {}
  imagesMayArrive = new Promise<void>((resolve) => (arrive = resolve))
  open()
  await startEditing()
  drop([image('a.png')])
  await screen.findByText('Saving…')
  fireEvent.click(screen.getByRole('button', { name: 'Done editing' }))
  arrive()
  await screen.findByRole('button', { name: 'Edit' })
  expect(stored).toContain('loomwell-image:')
})

it('stores dropped images with the document, in their order, and names what it could not store', async () => {
  open()
  await startEditing()
  drop([
    image('a.png'),
    image('broken.png'),
    new File(['x'], 'notes.txt', { type: 'text/plain' }),
    image('b.png'),
  ])
  await waitFor(() => expect(stored).toMatch(/!\[a[^]*\n\n +!\[b[^\]]*\]\(loomwell-image:/))
  expect(stored).not.toMatch(/notes|broken/)
  expect(screen.getByRole('alert').textContent).toMatch(/^broken\.png: ./)
})

it.each([
  [4, 'just now'],
  [42, '42s ago'],
  [75, '1m ago'],
  [7300, '2h ago'],
  [25 * 3600, new Date(0).toLocaleDateString()],
])('says %d seconds later that it was saved %s', (seconds, text) => {
  expect(savedTimeText(0, seconds * 1000)).toBe(text)
})
