import '@renderer/kit/styles/index.css'
import '@renderer/features/documents/markdownView/documentText.css'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { EditorSurface } from '@renderer/features/documents/editor'
import { forgetAhead, parseAhead } from '@renderer/features/documents/editor/markdown/parseMarkdown'
import { createSaveSession } from '@renderer/features/documents/saving/createSaveSession'
import { markdownText } from '@renderer/features/documents/saving/documentFormat'
import { createDocumentClient } from '@renderer/services/loomwell/knowledge/documentClient'
import { runWebCommand } from '@renderer/services/loomwell/webCommands'
import { createWorkspaceEvents } from '@renderer/services/loomwell/workspaceEvents'
import { createConnection } from '@renderer/services/session/connection'
import { socketsOf } from '@renderer/services/sockets/socket'
import { systemClock } from '@shared/time/clock'
import { textOf } from '../markdown/longText'

const KEYS = 60

const { signal } = new AbortController()
/** Nobody answers: the text stays in the page. */
const connection = createConnection(
  { instanceId: '', apiBase: 'about:blank', userId: '', accessToken: () => '', signal },
  {
    clock: systemClock,
    webCommands: runWebCommand,
    openSocket: socketsOf(WebSocket),
    events: createWorkspaceEvents(),
  },
)

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))

async function measureEditing(kilobytes: number, isReadAhead: boolean) {
  const body = document.createElement('main')
  body.className = 'markdown-doc-body'
  body.style.cssText = 'height: 100vh; overflow: auto'
  document.body.replaceChildren(body)
  const root = createRoot(body)
  const session = createSaveSession(
    { id: '1', path: 'a.md', content: textOf(kilobytes), revision: '1' },
    {
      client: createDocumentClient(connection.transport),
      clock: systemClock,
      signal,
      format: markdownText,
      onStored: () => {},
    },
  )
  const ignore = () => {}
  const place = { connection, session, documentPath: 'a.md', companyWide: false }
  const props = { ...place, onImageError: ignore, onUpload: ignore }

  // As it happens in idle moments while a person reads.
  while (isReadAhead && parseAhead(session.text()));
  const start = performance.now()
  flushSync(() => root.render(<EditorSurface {...props} />))
  await nextFrame()
  const opening = performance.now() - start + layOut(body)

  const keys: number[] = []
  while (keys.length < KEYS) {
    await nextFrame()
    const pressed = performance.now()
    // As the browser does it for a key.
    document.execCommand('insertText', false, 'a')
    await Promise.resolve()
    layOut(body)
    keys.push(performance.now() - pressed)
  }
  const asked = performance.now()
  const hasWords = session.text().includes('a'.repeat(KEYS))
  const writing = performance.now() - asked
  if (!hasWords) throw new Error('The keys did not reach the text.')
  root.unmount()
  forgetAhead()
  return { opening, key: keys.toSorted((a, b) => a - b)[Math.floor(KEYS * 0.95)], writing }
}

function layOut(body: HTMLElement): number {
  const start = performance.now()
  body.getBoundingClientRect()
  return performance.now() - start
}

Object.assign(globalThis, { measureEditing })
