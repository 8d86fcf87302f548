import { execFileSync } from 'node:child_process'
import {
  createReadStream,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import {
  createSampleDeployment,
  SAMPLE_PASSWORD,
  type SampleDeployment,
} from '@loomwell/sample-deployment'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { makePackage, writeFeed } from '../../scripts/package.mjs'
import { makeKey, readKeys, type ReleaseKeys } from '../../scripts/releaseKeys.mjs'
import { type SoundServer, startSoundServer } from '../speech/soundServer'
import { openDisplay } from '../support/display'
import { eventually, TRANSCRIPTION_MS } from '../support/eventually'
import { installProgram, type InstalledProgram } from '../support/installedProgram'
import { signIn } from '../support/signIn'

const root = fileURLToPath(new URL('../..', import.meta.url))

/** A build uses all cores, and the other tests want them, too. */
const BUILD_MS = 600_000

let keys: ReleaseKeys
let installed: InstalledProgram
let deployment: SampleDeployment
let site: Server
let display: { close(): void }
let sound: SoundServer
/** The files of the release site, by their addresses. */
const published = new Map<string, string>()
beforeAll(async () => {
  display = await openDisplay()
  deployment = await createSampleDeployment({ port: 0 })
  site = createServer((request, response) => {
    const file = published.get(request.url ?? '')
    if (file) createReadStream(file).pipe(response)
    else response.writeHead(404).end()
  })
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve))
  process.env.LOOMWELL_RELEASE_SITE = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`
  keys = makeKeys()
  installed = await installProgram(keys)
  sound = await startSoundServer()
  installed.start(`--deployment=${deployment.origin}`)
  await signIn(await installed.openedWindow())
}, BUILD_MS)
afterAll(async () => {
  delete process.env.LOOMWELL_RELEASE_SITE
  await installed.remove()
  sound.stop()
  await deployment.close()
  site.close()
  display.close()
})

function makeKeys() {
  const folder = mkdtempSync(join(tmpdir(), 'keys-'))
  const files = { publicFile: join(folder, 'public'), privateFile: join(folder, 'private') }
  makeKey(files)
  const made = readKeys(files)
  rmSync(folder, { recursive: true })
  return made
}

/** The window of somebody who is signed in. The program goes on running for the next test. */
function openWindow() {
  if (!installed.isRunning()) installed.start()
  return installed.openedWindow()
}

/** The same program as a package of another version. */
function packageOf(version: string) {
  const tree = join(installed.folder, version)
  execFileSync('dpkg-deb', ['--raw-extract', installed.packageFile, tree])
  const main = join(tree, 'usr/lib/loomwell/main/index.js')
  const renamed = readFileSync(main, 'utf8').replace(
    /version = "\d[^"]*"/,
    `version = "${version}"`,
  )
  writeFileSync(main, renamed)
  return pack(tree, version)
}

/** A package whose program says its version, and ends whenever somebody wants to use it. */
function brokenPackageOf(version: string) {
  const tree = join(installed.folder, version)
  const program = join(tree, 'usr/lib/loomwell')
  mkdirSync(program, { recursive: true })
  execFileSync('dpkg-deb', ['--control', installed.packageFile, join(tree, 'DEBIAN')])
  const script = `#!/bin/sh\n[ "$2" = --version ] && echo ${version}\n`
  writeFileSync(join(program, 'loomwell'), script, { mode: 0o755 })
  return pack(tree, version)
}

function pack(tree: string, version: string) {
  writeFileSync(join(tree, 'usr/lib/loomwell/version'), version)
  // Packing it tightly is slow, and so is downloading it as it is.
  const options = ['-Zzstd', '-z1']
  execFileSync('dpkg-deb', [...options, '--build', tree, `${tree}.deb`], { stdio: 'ignore' })
  return { version, file: `${tree}.deb` }
}

function publish({ version, file }: ReturnType<typeof pack>, { privateKeys } = keys) {
  for (const each of [file, writeFeed(file, 'app-latest', version, privateKeys)]) {
    published.set(`/updates/stable/${basename(each)}`, each)
  }
}

it('holds nothing of the place where it was built', () => {
  const files = readdirSync(join(installed.folder, 'root/usr'), {
    recursive: true,
    withFileTypes: true,
  })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
  const isOdd = (file: string) => {
    const content = readFileSync(file)
    return (
      /\.(map|tsx?)$|\.test\./.test(file) ||
      [root, SAMPLE_PASSWORD].some((text) => content.includes(text))
    )
  }
  expect(files.length).toBeGreaterThan(100)
  expect(files.filter(isOdd)).toEqual([])
})

it('is the same each time it is built', async () => {
  const again = await makePackage(join(installed.folder, 'again'), 'stable', keys, 'none')
  execFileSync('cmp', [again, installed.packageFile])
})

it('replaces itself by a newer version of its publisher alone, and comes back when one ends at once', async () => {
  const newer = packageOf('9.0.0')
  publish(newer, makeKeys())
  const first = await openWindow()
  // Whoever opens it has it look for updates.
  await first.reload()
  await first.getByText('does not come from the publisher').waitFor()
  publish(newer)
  await first.evaluate('loomwell.updater.check()')
  const versionAfter = async (page: typeof first) => {
    installed.expectRestart()
    await page.getByRole('button', { name: 'Restart to update' }).click()
    const next = await installed.openedWindow()
    // Still signed in.
    await next.getByRole('textbox', { name: 'Ask Loomwell' }).waitFor()
    return { next, version: await next.evaluate('loomwell.app.getVersion()') }
  }
  const { next, version } = await versionAfter(first)
  expect(version).toBe('9.0.0')

  publish(brokenPackageOf('9.1.0'))
  await next.evaluate('loomwell.updater.check()')
  expect((await versionAfter(next)).version).toBe('9.0.0')
  const versions = readdirSync(join(installed.dataDirectory, 'updates'))
  expect(versions).toEqual(expect.arrayContaining(['9.0.0', 'current', 'tried']))
})

it('takes dictation and writes down a meeting', async () => {
  const page = await openWindow()
  await page.getByRole('textbox', { name: 'Ask Loomwell' }).waitFor()
  await page.getByRole('button', { name: 'Start dictation' }).click()
  await page.getByRole('button', { name: 'Stop recording' }).waitFor()
  await sound.speak('microphone', 'the budget is ready')
  await page.getByRole('button', { name: 'Stop recording' }).click()
  const message = page.getByRole('textbox').filter({ hasText: /budget/ })
  await message.waitFor({ timeout: TRANSCRIPTION_MS })

  await page.evaluate('loomwell.meetings.start()')
  await sound.speak('microphone', 'please send the notes before friday')
  await page.evaluate('loomwell.meetings.stop()')
  await eventually(async () => {
    const transcript = await page.evaluate(
      'loomwell.meetings.list().then(([{ id }]) => loomwell.meetings.readTranscript(id))',
    )
    expect(transcript).toMatch(/notes|friday/)
  }, TRANSCRIPTION_MS)
})
