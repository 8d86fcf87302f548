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
import { createConnection } from '@renderer/services/session/createConnection'
import { socketsOf } from '@renderer/services/sockets/socket'
import { systemClock } from '@shared/time/clock'
import { minutesOf, textOf } from '../markdown/longText'

const KEYS = 60
const SEEN_AFTER_FRAMES = 10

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

/** Presses a key right before a frame is drawn. Returns what the page needs until it has painted the letter. */
function keyUntilPainted(): Promise<number> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel()
    requestAnimationFrame(() => {
      const pressed = performance.now()
      // A message that is sent while a frame is made arrives after it.
      port1.onmessage = () => {
        port1.close()
        resolve(performance.now() - pressed)
      }
      // As the browser does it for a key.
      document.execCommand('insertText', false, 'a')
      port2.postMessage(null)
    })
  })
}

const TEXTS = { mixed: textOf(200), minutes: minutesOf(200) }

async function measureEditing(text: keyof typeof TEXTS, isReadAhead: boolean) {
  const body = document.createElement('main')
  body.className = 'markdown-doc-body'
  body.style.cssText = 'height: 100vh; overflow: auto'
  document.body.replaceChildren(body)
  const root = createRoot(body)
  const session = createSaveSession(
    { id: '1', path: 'a.md', content: TEXTS[text], revision: '1' },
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

  // Nobody types before they have seen the text.
  for (let frame = 0; frame < SEEN_AFTER_FRAMES; frame += 1) await nextFrame()
  const keys: number[] = []
  while (keys.length < KEYS) keys.push(await keyUntilPainted())
  const asked = performance.now()
  const hasWords = session.text().includes('a'.repeat(KEYS))
  const writing = performance.now() - asked
  if (!hasWords) throw new Error('The keys did not reach the text.')
  root.unmount()
  forgetAhead()
  return { opening, keys, writing }
}

function layOut(body: HTMLElement): number {
  const start = performance.now()
  body.getBoundingClientRect()
  return performance.now() - start
}

Object.assign(globalThis, { measureEditing })
