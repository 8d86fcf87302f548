import { execFileSync } from 'node:child_process'
import { createHash, generateKeyPairSync, sign } from 'node:crypto'
import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import type { UpdateEvent } from '../../host'
import { createUpdates } from './index'

/** Real packages of a program that only says its version, and a release site that can misbehave. */
let site: Server
let answer: (content: Buffer) => Buffer
const files = new Map<string, Buffer>()
beforeAll(async () => {
  site = createServer((request, response) => {
    const content = files.get(request.url ?? '')
    if (!content) return response.writeHead(404).end()
    response.writeHead(200, { 'content-length': content.length })
    const sent = request.url?.endsWith('.deb') ? answer(content) : content
    return sent.length < content.length
      ? response.write(sent, () => response.destroy())
      : response.end(sent)
  })
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve))
})
afterAll(() => site.close())

let folder: string
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  answer = (content) => content
  folder = mkdtempSync(join(tmpdir(), 'updates-'))
  writeProgram(folder, '1.0.0')
  return () => rmSync(folder, { recursive: true, force: true })
})

function write(path: string, content: string) {
  mkdirSync(join(path, '..'), { recursive: true })
  writeFileSync(path, content)
  chmodSync(path, 0o755)
}
function writeProgram(root: string, version: string, says = `echo ${version}`) {
  const launcher = readFileSync(fileURLToPath(new URL('launcher.sh', import.meta.url)), 'utf8')
  write(
    join(root, 'usr/bin/test'),
    launcher.replaceAll('@NAME@', 'test').replaceAll('@DATA@', 'data'),
  )
  write(join(root, 'usr/lib/test/test'), `#!/bin/sh\n${says}\n`)
  write(join(root, 'usr/lib/test/version'), version)
}
const [publisher, stranger] = [generateKeyPairSync('ed25519'), generateKeyPairSync('ed25519')]
const signed = (feed: string, { privateKey } = publisher) => ({
  feed,
  signatures: [sign(null, Buffer.from(feed), privateKey).toString('base64')],
})
const FEED = `latest-linux-${process.arch}.json`

function release(version: string, says?: string) {
  const tree = join(folder, 'release')
  writeProgram(tree, version, says)
  write(
    join(tree, 'DEBIAN/control'),
    `Package: test\nVersion: 1\nArchitecture: all\nMaintainer: t <t@t>\nDescription: t\n`,
  )
  execFileSync('dpkg-deb', ['-Znone', '--build', tree, `${tree}.deb`], { stdio: 'ignore' })
  const content = readFileSync(`${tree}.deb`)
  const sha512 = createHash('sha512').update(content).digest('base64')
  const feed = { name: FEED, version, files: [{ url: 'test.deb', size: content.length, sha512 }] }
  files.set('/test.deb', content)
  files.set(`/${FEED}`, Buffer.from(JSON.stringify(signed(JSON.stringify(feed)))))
}

/** What a person gets who starts the program now. */
const start = () =>
  execFileSync(join(folder, 'usr/bin/test'), {
    encoding: 'utf8',
    env: { PATH: process.env.PATH, XDG_CONFIG_HOME: folder },
  }).trim()

/** A run of the program that looks for an update once; returns what came of it. */
async function run(meanwhile = () => {}) {
  let quit = () => {}
  const updates = createUpdates({
    version: '1.0.0',
    launcher: join(folder, 'usr/bin/test'),
    directory: () => join(folder, 'data/updates'),
    app: {
      relaunch() {},
      quit() {},
      onEnded(listener) {
        quit = listener
      },
    },
  })
  updates.setFeed({
    url: `http://127.0.0.1:${(site.address() as AddressInfo).port}`,
    channel: 'latest',
    publicKey: String(publisher.publicKey.export({ type: 'spki', format: 'pem' })),
  })
  updates.setAutomaticDownload(true)
  updates.setInstallOnQuit(true)
  const settled = new Promise<UpdateEvent>((resolve) =>
    updates.on((event) => event.type !== 'update-available' && resolve(event)),
  )
  meanwhile()
  await updates.check()
  const event = await settled
  return { event, quit }
}

it('installs a newer version when the program quits', async () => {
  release('1.1.0')
  const { event, quit } = await run()
  expect(event).toEqual({ type: 'update-downloaded' })
  expect(start()).toBe('1.0.0')
  quit()
  expect(start()).toBe('1.1.0')
})

it('goes back when a new version never gets as far as looking for updates', async () => {
  release('1.1.0')
  ;(await run()).quit()
  expect([start(), start()]).toEqual(['1.1.0', '1.0.0'])
  expect((await run()).event).toEqual({ type: 'update-not-available' })
})

it('starts the last version at once when the new one fails', async () => {
  release('1.1.0', '[ "$2" = --version ] && echo 1.1.0')
  ;(await run()).quit()
  expect(start()).toBe('1.0.0')
})

it.each([
  ['is older', () => release('0.9.0'), 'update-not-available'],
  ['is a trial version', () => release('1.1.0-beta.1'), 'update-not-available'],
  ['does not start here', () => release('1.1.0', 'exit 1'), /does not start/],
  [
    'was changed on its way',
    () => void (answer = (content) => Buffer.alloc(content.length)),
    /damaged/,
  ],
  [
    'is cut off',
    () => void (answer = (content) => content.subarray(100)),
    /could not be downloaded/,
  ],
])('keeps the version that runs when the other one %s', async (_, prepare, expected) => {
  release('1.1.0')
  prepare()
  const { event, quit } = await run()
  if (typeof expected === 'string') expect(event.type).toBe(expected)
  else
    expect(event).toMatchObject({
      type: 'error',
      error: { message: expect.stringMatching(expected) },
    })
  quit()
  expect(start()).toBe('1.0.0')
})

it.each<[string, (offer: ReturnType<typeof signed>) => object]>([
  ['another feed', (offer) => ({ ...offer, feed: offer.feed.replace('1.1.0', '1.2.0') })],
  ['a signature of their own', ({ feed }) => signed(feed, stranger)],
  [
    'half a signature',
    ({ feed, signatures }) => ({ feed, signatures: signatures.map((each) => each.slice(44)) }),
  ],
  ['no signature', ({ feed }) => ({ feed })],
  ['a feed without any of this', ({ feed }) => JSON.parse(feed) as object],
  ['the feed of another channel', ({ feed }) => signed(feed.replace('latest', 'unstable-latest'))],
])('refuses %s from somebody who has got at the site', async (_, forge) => {
  release('1.1.0')
  const offer = JSON.parse(String(files.get(`/${FEED}`))) as ReturnType<typeof signed>
  files.set(`/${FEED}`, Buffer.from(JSON.stringify(forge(offer))))
  const { event, quit } = await run()
  expect(event.type).toBe('update-refused')
  quit()
  expect(start()).toBe('1.0.0')
})

it('asks for a restart when somebody has replaced the package meanwhile', async () => {
  const { event } = await run(() => writeProgram(folder, '1.2.0'))
  expect(event).toEqual({ type: 'update-downloaded' })
})

it('asks for no restart once the package is removed, since nothing would start', async () => {
  release('1.0.0')
  const { event } = await run(() => rmSync(join(folder, 'usr'), { recursive: true }))
  expect(event).toEqual({ type: 'update-not-available' })
})
