import { randomUUID } from 'node:crypto'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createQueue } from '../queue'
import { isLong, read, RELAY, write, type ProgramMessage } from '../wire'
import type { ProtocolSession } from './protocol'

/** Handles what a page says; `reply` reaches the document that said it. */
export type ReceiveMessage = (
  message: unknown,
  reply: (message: ProgramMessage) => void,
) => Promise<void>

/** A document of the program's own whose relay is there. */
export interface ConnectedDocument {
  send(message: ProgramMessage): void
  /** Takes what the relay says. */
  receive(payload: string): void
  pathOfFile(heldFile: number): Promise<string>
}

export function connectDocument(
  page: ProtocolSession,
  contextId: number,
  messageFolder: () => string,
  handle: ReceiveMessage,
): ConnectedDocument {
  /** Calls a function in the relay's world. */
  async function call(functionDeclaration: string, value?: unknown, returnByValue = false) {
    const { result, exceptionDetails } = await page.send('Runtime.callFunctionOn', {
      functionDeclaration,
      executionContextId: contextId,
      arguments: [{ value }],
      awaitPromise: true,
      returnByValue,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description)
    return result
  }

  /** Returns the path of a file that a function of the relay returns, or "" for one made in memory. */
  async function pathFrom(functionDeclaration: string, id: number) {
    const { objectId } = await call(functionDeclaration, id)
    if (!objectId) throw new Error('There is no file to look up.')
    return (await page.send('DOM.getFileInfo', { objectId })).path
  }

  // To the page

  const ignoreLostPage = () => {
    // A page can close at any moment.
  }
  const sendInOrder = createQueue(ignoreLostPage)
  const sendText = async (pieces: Uint8Array[]) => {
    await call('(text) => relay.hear(text)', Buffer.concat(pieces).toString('base64'))
  }

  async function sendFile(pieces: Uint8Array[]) {
    const folder = messageFolder()
    const path = join(folder, randomUUID())
    try {
      await mkdir(folder, { recursive: true, mode: 0o700 })
      await writeFile(path, pieces, { mode: 0o600 })
    } catch {
      // Slower, but it works on a full disk.
      await rm(path, { force: true })
      return sendText(pieces)
    }
    try {
      const { objectId } = await call('() => relay.input')
      await page.send('DOM.setFileInputFiles', { objectId, files: [path] })
      await call('() => relay.hearFile()')
    } finally {
      await rm(path, { force: true })
    }
  }

  // To the program

  const receiveInOrder = createQueue((error) =>
    console.error('[desktop-host] a message of a page was lost:', error),
  )
  const receiveBytes = ({ buffer, byteOffset, length }: Buffer) =>
    void handle(read(new Uint8Array(buffer, byteOffset, length)), send)

  async function receiveFile(id: number) {
    const stored = pathFrom('(id) => relay.storedMessage(id)', id).then((path) => readFile(path))
    const bytes = await stored.catch(async () => {
      // As above: the disk may be full.
      const { value } = await call('(id) => relay.messageText(id)', id, true)
      return Buffer.from(String(value), 'base64')
    })
    receiveBytes(bytes)
    call('(id) => relay.forgetMessage(id)', id).catch(ignoreLostPage)
  }

  function send(message: ProgramMessage) {
    const pieces = write(message)
    sendInOrder(() => {
      if (isLong(pieces)) return sendFile(pieces)
      sendText(pieces).catch(ignoreLostPage)
    })
  }

  return {
    send,
    receive(payload) {
      receiveInOrder(() => {
        if (payload.startsWith(RELAY.longMessage)) return receiveFile(Number(payload.slice(1)))
        receiveBytes(Buffer.from(payload, 'base64'))
      })
    },
    pathOfFile: (heldFile) => pathFrom('(id) => relay.heldFile(id)', heldFile),
  }
}
