/*
 * Checks two endings of sendUploadOnce that depend on the state of the connection: a refusal that
 * arrives before the body is complete, and an abort while no socket exists. The refusing server
 * runs in a worker and shares one integer with the test, which it sets once its socket has closed.
 */
import { once } from 'node:events'
import https from 'node:https'
import { Worker } from 'node:worker_threads'
import { expect, it } from 'vitest'
import { sendUploadOnce } from './uploadAttempt'

/** Answers as soon as a request begins, then hangs up without reading the rest. */
const REFUSING_SERVER = `
  const { parentPort, workerData } = require('node:worker_threads')
  const server = require('node:net').createServer((socket) => {
    socket.once('data', () => {
      socket.pause()
      socket.write('HTTP/1.1 403 Forbidden\\r\\nContent-Length: 7\\r\\n\\r\\nexpired', () => socket.destroy())
    })
    socket.once('close', () => {
      Atomics.store(workerData, 0, 1)
      Atomics.notify(workerData, 0)
    })
  })
  server.listen(0, '127.0.0.1', () => parentPort.postMessage(server.address().port))
`

it('hears a refusal although the connection is gone by the next piece of the file', async () => {
  const hungUp = new Int32Array(new SharedArrayBuffer(4))
  const server = new Worker(REFUSING_SERVER, { eval: true, workerData: hungUp })
  const [port] = await once(server, 'message')
  // Nine pieces are announced but at most eight are yielded, so the request cannot finish by
  // itself.
  const piece = new Uint8Array(100_000)
  let pieces = 0
  const answer = await sendUploadOnce({
    url: `http://127.0.0.1:${port}/`,
    method: 'PUT',
    headers: { 'Content-Length': String(9 * piece.length) },
    body: (function* () {
      while (++pieces < 9) {
        yield piece
        // Blocks this thread until the server has hung up, or for five seconds, so the client
        // cannot notice the closed connection before it writes again. This is why the server needs
        // a thread of its own.
        Atomics.wait(hungUp, 0, 0, 5000)
      }
    })(),
    stallTimeoutMs: 30_000,
    maxMs: 30_000,
    onProgress: () => {},
  })
  await server.terminate()
  expect(answer).toEqual({ status: 403, text: 'expired' })
  // More than one means that the body was asked for another piece after the hang-up.
  expect(pieces).toBeGreaterThan(1)
})

it('ends by its signal also while there is no connection', async () => {
  const { globalAgent } = https
  // The attempt makes its own agent from the class of the global one, so this class decides that
  // it never gets a socket.
  https.globalAgent = new (class extends https.Agent {
    override createConnection = () => undefined
  })()
  const end = new AbortController()
  const answer = sendUploadOnce({
    url: 'https://localhost/',
    method: 'PUT',
    headers: {},
    body: [],
    stallTimeoutMs: 30_000,
    maxMs: 30_000,
    signal: end.signal,
    onProgress: () => {},
  })
  // The request was already opened synchronously during the call, so the global agent can be put
  // back at once.
  https.globalAgent = globalAgent
  end.abort(new Error('Enough.'))
  await expect(answer).rejects.toThrow('Enough.')
})
