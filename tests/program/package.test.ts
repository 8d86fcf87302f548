import { execFileSync, spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import {
  chmodSync,
  chownSync,
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { once } from 'node:events'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { findBrowser } from '@loomwell/desktop-host'
import { createSampleDeployment, SAMPLE_PASSWORD } from '@loomwell/sample-deployment'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { layOut } from '../../scripts/package.mjs'
import { connectToBrowser, portFileOf } from '../support/browser'
import { openDisplay } from '../support/display'
import { eventually } from '../support/eventually'
import { signIn } from '../support/signIn'

const root = fileURLToPath(new URL('../..', import.meta.url))
/** Releases refuse to run as root, as which CI runs this. */
const SOMEBODY = process.getuid?.() === 0 ? { uid: 65_534, gid: 65_534 } : {}

let folder: string
let installed: string
let site: Server
let display: { close(): void }
const published = new Map<string, Buffer>()
beforeAll(async () => {
  display = await openDisplay()
  folder = mkdtempSync(join(tmpdir(), 'package-'))
  chmodSync(folder, 0o755)
  site = createServer((request, response) => {
    const content = published.get(request.url?.split('/').at(-1) ?? '')
    response.writeHead(content ? 200 : 404).end(content)
  })
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve))
  process.env.LOOMWELL_RELEASE_SITE = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`
  installed = join(folder, 'installed')
  await layOut(installed, 'stable')
  delete process.env.LOOMWELL_RELEASE_SITE
})
afterAll(() => {
  site.close()
  display.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
})

/** The program's processes; the new version isn't the child of the old one. */
const running = () =>
  readdirSync('/proc').flatMap((id) => {
    try {
      return readFileSync(`/proc/${id}/cmdline`, 'utf8').startsWith(folder) ? [Number(id)] : []
    } catch {
      return []
    }
  })

/** The same program, released under another version. */
function publish(version: string) {
  const tree = join(folder, 'next')
  cpSync(installed, tree, { recursive: true })
  const main = join(tree, 'usr/lib/loomwell/main/index.js')
  writeFileSync(
    main,
    readFileSync(main, 'utf8').replace(/version = "\d[^"]*"/, `version = "${version}"`),
  )
  writeFileSync(join(tree, 'usr/lib/loomwell/version'), version)
  execFileSync('dpkg-deb', ['-Znone', '--build', tree, `${tree}.deb`], { stdio: 'ignore' })
  const content = readFileSync(`${tree}.deb`)
  const sha512 = createHash('sha512').update(content).digest('base64')
  const feed = { version, files: [{ url: 'next.deb', size: content.length, sha512 }] }
  published.set('next.deb', content)
  published.set(`app-latest-linux-${process.arch}.json`, Buffer.from(JSON.stringify(feed)))
}

it('holds nothing of the place where it was built', () => {
  const files = readdirSync(installed, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
  const isOdd = (file: string) => {
    const content = readFileSync(file)
    return (
      /\.(map|tsx?)$|\.test\./.test(file) ||
      [root, SAMPLE_PASSWORD].some((text) => content.includes(text))
    )
  }
  expect(files.filter(isOdd)).toEqual([])
})

it('replaces itself by a newer version, in which the person is still signed in', async () => {
  publish('9.0.0')
  const deployment = await createSampleDeployment({ port: 0 })
  const home = join(folder, 'home')
  mkdirSync(home)
  if (SOMEBODY.uid) chownSync(home, SOMEBODY.uid, SOMEBODY.gid)
  const browser = join(folder, 'browser')
  writeFileSync(
    browser,
    `#!/bin/sh\nexec ${findBrowser()} --no-sandbox --remote-debugging-port=0 "$@"\n`,
    { mode: 0o755 },
  )
  const profile = join(home, 'app.loomwell.desktop/browser')
  const session = spawn(
    'dbus-run-session',
    [
      '--',
      'sh',
      '-c',
      'echo | gnome-keyring-daemon --unlock --components=secrets >/dev/null; "$@" </dev/null; read end',
      'sh',
      join(installed, 'usr/bin/loomwell'),
      `--deployment=${deployment.origin}`,
    ],
    {
      ...SOMEBODY,
      stdio: ['pipe', 'inherit', 'inherit'],
      env: {
        PATH: process.env.PATH,
        DISPLAY: process.env.DISPLAY,
        HOME: home,
        XDG_CONFIG_HOME: home,
        XDG_RUNTIME_DIR: home,
        LOOMWELL_BROWSER: browser,
      },
    },
  )
  const openWindow = async () => {
    const windows = await connectToBrowser(profile)
    return eventually(() => {
      const page = windows
        .contexts()
        .flatMap((context) => context.pages())
        .find((each) => each.url().startsWith('http://app.loomwell.localhost'))
      if (page) return page
      throw new Error('There is no window yet.')
    })
  }
  try {
    const before = await openWindow()
    await signIn(before)
    rmSync(portFileOf(profile))
    await before.getByRole('button', { name: 'Restart to update' }).click()
    const after = await openWindow()
    await after.getByRole('textbox', { name: 'Ask Loomwell' }).waitFor()
    expect(readdirSync(join(home, 'app.loomwell.desktop/updates')).sort()).toEqual([
      '9.0.0',
      'current',
    ])
  } finally {
    await eventually(() => {
      for (const id of running()) process.kill(id)
      expect(running()).toEqual([])
    })
    session.stdin.end()
    await once(session, 'exit')
    await deployment.close()
  }
})
