import { RELAY, type ProgramMessage } from '../wire'
import { connectDocument, type ConnectedDocument, type ReceiveMessage } from './connectedDocument'
import type { ProtocolSession } from './protocol'
import relay from './relay.js?raw'

/** The program's end of the way to one window's page, whichever document the window shows. */
export interface PageLink {
  /** Follows the documents of a page that is still held back. */
  attach(page: ProtocolSession, frameId: string): Promise<void>
  /** A message waits while no document is connected, and is lost with the window. */
  send(channel: string, payload: unknown[]): void
  /** Another document is on its way: what is sent from now on waits for it. */
  expectNextDocument(): void
  /** Returns the path of a file that the page holds, or "" for one that was made in memory. */
  pathOfFile(heldFile: number): Promise<string>
  close(): void
}

export interface PageLinkOptions {
  origin: string
  messageFolder: () => string
  receive: ReceiveMessage
}

export function createPageLink({ origin, messageFolder, receive }: PageLinkOptions): PageLink {
  let current: ConnectedDocument | null = null
  let waiting: ProgramMessage[] = []

  function connect(document: ConnectedDocument) {
    current = document
    const messages = waiting
    waiting = []
    messages.forEach(document.send)
  }

  return {
    async attach(page, frameId) {
      /** Null until the document's relay speaks. */
      const documents = new Map<number, ConnectedDocument | null>()
      page.on('Runtime.executionContextCreated', ({ context }) => {
        const { id, name, auxData } = context
        const isOwnPage = context.origin === origin && auxData?.frameId === frameId
        if (isOwnPage && name === RELAY.world) documents.set(id, null)
      })
      page.on('Runtime.executionContextDestroyed', ({ executionContextId: id }) => {
        documents.delete(id)
      })
      page.on('Runtime.bindingCalled', ({ payload, executionContextId: id }) => {
        // The browser itself says which document speaks. Nothing else is listened to.
        const document = documents.get(id)
        if (document) {
          document.receive(payload)
        } else if (document === null) {
          const connected = connectDocument(page, id, messageFolder, receive)
          documents.set(id, connected)
          connect(connected)
        }
      })
      await Promise.all([
        // Without it no call arrives.
        page.send('Runtime.enable'),
        // For each stack the browser would read the script anew, and libraries make errors while they load.
        page.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }).catch(() => {
          // The program only starts later then.
        }),
        page.send('Runtime.addBinding', { name: 'tell', executionContextName: RELAY.world }),
        page.send('Page.addScriptToEvaluateOnNewDocument', {
          worldName: RELAY.world,
          source: relaySource(origin),
        }),
      ])
    },
    send(channel, payload) {
      const message: ProgramMessage = ['event', channel, ...payload]
      if (current) current.send(message)
      else waiting.push(message)
    },
    expectNextDocument() {
      current = null
    },
    async pathOfFile(heldFile) {
      if (!current) throw new Error('There is no file to look up.')
      return current.pathOfFile(heldFile)
    },
    close() {
      current = null
      waiting = []
    },
  }
}

const relaySource = (origin: string) => `(() => {
const OWN_ORIGIN = ${JSON.stringify(origin)}
const RELAY = ${JSON.stringify(RELAY)}
${relay}
})()`
