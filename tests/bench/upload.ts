import { directUploadFile } from '@main/loomwellClient/transport'
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { createReadStream } from 'node:fs'
import { mkdtemp, open, rm } from 'node:fs/promises'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const MEGABYTE = 1024 * 1024
const FILE_MEGABYTES = 300
const ROUNDS = 3

export interface UploadFigures {
  /** What a 300 MB upload adds to this process's memory at its peak. */
  addedMegabytes: number
  megabytesPerSecond: number
  /** The speed as a share of a bare streamed PUT of the same file. */
  shareOfBareSpeed: number
}

/** Uploads a large file to storage on this machine and sets it against a bare PUT. */
export async function measureUpload(): Promise<UploadFigures> {
  const server = fork(fileURLToPath(new URL('uploadServer.mjs', import.meta.url)))
  const directory = await mkdtemp(join(tmpdir(), 'loomwell-bench-'))
  try {
    const [port] = await once(server, 'message')
    const origin = `http://127.0.0.1:${port}`
    const filePath = join(directory, 'recording.bin')
    await writeLargeFile(filePath)
    const upload = () =>
      directUploadFile({ baseUrl: origin, filePath, filename: 'recording.bin', purpose: 'bench' })

    const addedMegabytes = await peakGrowth(upload)
    const bare: number[] = []
    const own: number[] = []
    for (let round = 0; round < ROUNDS; round += 1) {
      bare.push(await secondsOf(() => barePut(`${origin}/stored`, filePath)))
      own.push(await secondsOf(upload))
    }
    return {
      addedMegabytes,
      megabytesPerSecond: FILE_MEGABYTES / Math.min(...own),
      shareOfBareSpeed: Math.min(...bare) / Math.min(...own),
    }
  } finally {
    server.disconnect()
    await rm(directory, { recursive: true })
  }
}

async function writeLargeFile(path: string) {
  const file = await open(path, 'w')
  const block = Buffer.alloc(MEGABYTE, 'loomwell')
  for (let written = 0; written < FILE_MEGABYTES; written += 1) await file.write(block)
  await file.close()
}

async function barePut(url: string, path: string) {
  const headers = { 'Content-Length': FILE_MEGABYTES * MEGABYTE }
  const put = request(url, { method: 'PUT', headers, agent: false })
  // The server may hang up before this side has noted its own end, which a pipeline takes for a failure.
  createReadStream(path).pipe(put)
  const [response] = await once(put, 'response')
  response.resume()
  await once(response, 'end')
}

async function secondsOf(work: () => Promise<unknown>) {
  const start = performance.now()
  await work()
  return (performance.now() - start) / 1000
}

async function peakGrowth(work: () => Promise<unknown>) {
  const before = process.memoryUsage.rss()
  let peak = before
  const timer = setInterval(() => (peak = Math.max(peak, process.memoryUsage.rss())), 5)
  await work()
  clearInterval(timer)
  return (peak - before) / MEGABYTE
}
