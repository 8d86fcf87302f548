import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import type { WebCommands } from '@renderer/services/loomwell/transport'
import { ConnectionContext } from '@renderer/services/session/connection'
import { testConnection } from '@renderer/services/session/testing/signIn'
import { useNodeTools } from '../nodeTools/useNodeTools'
import { DocumentHistoryPanel } from './DocumentHistoryPanel'

const event = (ordinal: number, action: string, more = {}) => ({
  ordinal,
  action,
  created_at: 'some day',
  actor: { id: 'm', label: 'Maria' },
  ...more,
})

const HISTORY = [
  event(1, 'create'),
  event(2, 'edit', { snapshot_seq: 3 }),
  event(3, 'classification_changed', { classification_after: 'internal', operation_id: 'op' }),
  event(4, 'edit', { snapshot_seq: 7 }),
  event(5, 'classification_reverted', { reverts_ordinal: 3, actor: { id: 'ines' } }),
  event(6, 'classification_reverted', { reverts_ordinal: 99 }),
  event(7, 'repaired', { snapshot_seq: 7 }),
]

function waitingAnswer() {
  let answer: (value: unknown) => void = () => {}
  const promise = new Promise((resolve) => {
    answer = resolve
  })
  return { promise, resolve: (value: unknown) => answer(value) }
}

const rules = (effectiveLevel: string) => ({
  canManage: false,
  defaultLevel: 'inherit',
  moveLocked: false,
  grants: [],
  effectiveLevel,
})

const documentAt = (path: string) => ({ id: `id of ${path}`, path, content: 'now', revision: '9' })

function Host({ path }: { path: string }) {
  const tools = useNodeTools({ kind: 'document', document: documentAt(path) })
  return (
    <>
      <output>{tools.previewProps.permissionLevel ?? 'unknown'}</output>
      <button ref={tools.moreOptionsRef} onClick={tools.openHistory}>
        More options
      </button>
      {tools.isHistoryOpen && <DocumentHistoryPanel {...tools.historyProps} />}
    </>
  )
}

/** What a deployment answers, by the end of the command's name; a promise may keep it waiting. */
function open(answers: Record<string, (args: Record<string, unknown>) => unknown>) {
  const webCommands: WebCommands = async (_, command, args) => {
    const name = Object.keys(answers).find((each) => command.endsWith(each))
    if (name) return answers[name]?.(args)
    if (command.endsWith('history_get')) return { events: HISTORY }
    return rules('edit')
  }
  const session = {
    instanceId: 'one',
    apiBase: 'https://loomwell.example/v1',
    userId: 'maria',
    accessToken: () => 'token',
    signal: new AbortController().signal,
  }
  const connection = testConnection(session, { webCommands })
  const view = (path: string) => (
    <ConnectionContext value={connection}>
      <Host path={path} />
    </ConnectionContext>
  )
  const { rerender } = render(view('a.md'))
  fireEvent.click(screen.getByText('More options'))
  return { connection, show: (path: string) => rerender(view(path)) }
}

const version = (seq: number, more = {}) => ({
  seq,
  contents: `# Text ${seq}`,
  created_at: 'then',
  ...more,
})
const rows = async () =>
  Array.from(
    (await screen.findByRole('list')).querySelectorAll('button > b'),
    (row) => row.textContent,
  )

it('lists what happened, the newest first, and a change that was taken back once', async () => {
  open({})
  expect(await rows()).toEqual([
    'repaired',
    'Classification reverted',
    'Classification change undone',
    'Edited',
    'Edited',
    'Created',
  ])
  expect(screen.getByText('Created').closest('button')?.getAttribute('aria-description')).toBe(
    'Created — no content snapshot',
  )
  fireEvent.click(screen.getByText('Classification change undone'))
  expect(screen.getByText('Unclassified → Internal')).toBeTruthy()
  expect(screen.getByText(/^Reverted by ines on some day\./)).toBeTruthy()
  expect(screen.getByRole('button', { name: 'Version 7 → Current' })).toBeTruthy()
})

it('shows only the version that was chosen last', async () => {
  const first = waitingAnswer()
  open({ version_get: ({ seq }) => (seq === 3 ? first.promise : version(7)) })
  const edits = await screen.findAllByText('Edited')
  fireEvent.click(edits[1] ?? document)
  expect(screen.getByText('Loading version…')).toBeTruthy()
  fireEvent.click(edits[0] ?? document)
  await screen.findByText('Version 3 → Version 7')
  first.resolve(version(3))
  await first.promise
  expect(screen.queryByText(/Earliest/)).toBeNull()
})

it('restores a version for whoever shows this document, and says why it could not', async () => {
  const failures = [new Error('Somebody else is writing')]
  const { connection } = open({
    version_get: () => version(3),
    version_restore: () => {
      const failure = failures.shift()
      if (failure) throw failure
      return { content: '# Text 3', revision: '10' }
    },
  })
  const onStored = vi.fn<(stored: object) => void>()
  connection.events.onDocumentStored(onStored)
  fireEvent.click((await screen.findAllByText('Edited'))[1] ?? document)
  await screen.findByText('Version 3 · Earliest saved content')
  fireEvent.click(screen.getByRole('button', { name: 'Restore this version' }))
  expect((await screen.findByRole('alert')).textContent).toBe('Somebody else is writing')
  fireEvent.click(screen.getByRole('button', { name: 'Restore this version' }))
  await waitFor(() => expect(screen.queryByText('Version history')).toBeNull())
  expect(onStored).toHaveBeenCalledWith({ path: 'a.md', content: '# Text 3', revision: '10' })
  expect(document.activeElement).toBe(screen.getByText('More options'))
})

it('shows no version of another document that has taken the place of this one', async () => {
  open({ version_get: () => version(3, { node_id: 'another' }) })
  fireEvent.click((await screen.findAllByText('Edited'))[1] ?? document)
  expect((await screen.findByRole('alert')).textContent).toBe(
    'The document at this path has changed.',
  )
})

it('holds nothing against a document that belongs to the one before', async () => {
  const late = waitingAnswer()
  const { show } = open({
    permissions_get: ({ path }) => (path === 'a.md' ? late.promise : rules('read_only')),
  })
  show('b.md')
  expect(screen.queryByText('Version history')).toBeNull()
  const level = screen.getByRole('status')
  await waitFor(() => expect(level.textContent).toBe('read_only'))
  late.resolve(rules('full_control'))
  await late.promise
  expect(level.textContent).toBe('read_only')
})

it('shows a document and not its history to people who come back to it', async () => {
  const { show } = open({})
  await rows()
  show('b.md')
  show('a.md')
  expect(screen.queryByText('Version history')).toBeNull()
})
