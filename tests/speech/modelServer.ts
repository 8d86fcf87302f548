/*
 * Serves a catalog and the files of the tone model on a free local port, and cuts off the first
 * download of model.onnx so that a client has to resume. The requested ranges are collected for
 * the test to inspect.
 */
import { createHash } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { toneModelFiles } from './toneModel'

/** Offers one small model for download. The first connection for its larger file breaks off half-way. */
export async function startModelServer() {
  const files = toneModelFiles()
  const ranges: (string | undefined)[] = []
  const server = createServer((request, response) => {
    const name = (request.url ?? '').slice(1)
    if (name === 'catalog.json') return void response.end(JSON.stringify(catalog))
    const file = files[name]
    if (!file) return void response.writeHead(404).end()
    const { range } = request.headers
    if (name === 'model.onnx') ranges.push(range)
    // A range of "bytes=1500-" gives 1500; without the header the file starts at 0.
    const from = Number(/\d+/.exec(range ?? '') ?? 0)
    response.writeHead(range ? 206 : 200, { 'content-length': file.length - from })
    if (name !== 'model.onnx' || ranges.length > 1) return void response.end(file.subarray(from))
    // The header promised the whole length, so a connection destroyed after half of it is a broken
    // download, not a short file.
    response.write(file.subarray(0, file.length / 2), () =>
      setTimeout(() => response.destroy(), 100),
    )
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`

  const describe = (role: string, name: string) => {
    const content = files[name] ?? Buffer.alloc(0)
    const sha256 = createHash('sha256').update(content).digest('hex')
    return { role, name, url: `${origin}/${name}`, bytes: content.length, sha256 }
  }
  // Built only after listen, because the file addresses need the port.
  const catalog = [
    {
      id: 'tones',
      label: 'Tones',
      sublabel: 'For tests',
      kind: 'zipformerCtc',
      files: [describe('model', 'model.onnx'), describe('tokens', 'tokens.txt')],
    },
  ]
  return {
    catalog: `${origin}/catalog.json`,
    ranges,
    // Changes the served bytes but not their number, so only the checksum taken earlier reveals
    // it.
    damage: () => files['model.onnx']?.fill(1),
    stop: () => void server.close(),
  }
}
