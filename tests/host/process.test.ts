import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { fileURLToPath } from 'node:url'
import { createDesktopHost } from '@loomwell/desktop-host'
import { build } from 'vite'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { openDisplay } from '../support/display'
import { eventually } from '../support/eventually'
import { processesWith } from './support'

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))
const pages = at('fixture/pages')

let display: { close(): void }
let folder: string
let directory: string
beforeAll(async () => {
  display = await openDisplay()
  folder = await mkdtemp(join(at('../..'), 'node_modules/.host-'))
  await build({
    configFile: false,
    logLevel: 'error',
    ssr: { noExternal: true, external: ['@napi-rs/keyring'] },
    build: { ssr: at('fixture/program.ts'), outDir: folder, target: 'node20' },
  })
})
afterAll(async () => {
  display.close()
  await rm(folder, { recursive: true, force: true })
})
beforeEach(async () => {
  directory = await mkdtemp(join(tmpdir(), 'host-'))
  return () => rm(directory, { recursive: true, force: true, maxRetries: 10 })
})

function start(command: string[], env: NodeJS.ProcessEnv = {}) {
  const [file = '', ...args] = command
  const program = spawn(file, args, {
    stdio: ['ignore', 'pipe', 'pipe'],
    env: { ...process.env, ...env },
  })
  const said: unknown[] = []
  createInterface(program.stdout).on('line', (line) => said.push(JSON.parse(line)))
  let errors = ''
  program.stderr.on('data', (chunk: Buffer) => {
    errors += String(chunk)
    console.error(String(chunk))
  })
  return {
    said,
    errors: () => errors,
    stopListening: () => program.stdout.destroy(),
    kill: (signal: NodeJS.Signals) => program.kill(signal),
    ended: once(program, 'close').then(([code]) => code as number | null),
    says: (...words: unknown[]) => eventually(() => expect(said).toContainEqual(words)),
  }
}
/** A program that has opened no window yet, and started no browser for it. */
const HIDDEN = { HIDDEN: 'yes' }

const program = (...args: string[]) => [process.execPath, join(folder, 'program.js'), ...args]

/** Every process that was started with this data directory, the browser's children included. */
const processes = (argument = '') => processesWith(directory, argument)

it.each(['SIGTERM', 'SIGINT'] as const)(
  'shuts down in order on %s and leaves nothing',
  async (signal) => {
    const first = start(program(directory, pages))
    await first.says('open')
    first.kill(signal)
    expect(await first.ended).toBe(0)
    expect(first.said).toEqual([['open'], ['closed'], ['shut down', 0]])
    expect(await processes()).toEqual([])
    expect(await readdir(directory)).toEqual(['browser'])
  },
)

it('leaves nothing when it is ended before it has looked for another instance', async () => {
  let ended = () => {}
  const exit = new Promise<void>((resolve) => {
    ended = resolve
  })
  const { app } = createDesktopHost({
    name: 'host-test',
    productName: 'Host test',
    mainWindowMinSize: { width: 400, height: 300 },
    version: '1.0.0',
    isPackaged: false,
    exit: ended,
  })
  app.setDataDirectory(directory)
  const isOnly = app.lockSingleInstance(() => {})
  app.quit()
  expect(await isOnly).toBe(false)
  await exit
  expect(await readdir(directory)).toEqual([])
})

it('leaves nothing when it is killed, and starts again at once', async () => {
  const first = start(program(directory, pages))
  await first.says('open')
  first.kill('SIGKILL')
  await first.ended
  const second = start(program(directory, pages))
  await second.says('open')
  second.kill('SIGTERM')
  expect(await second.ended).toBe(0)
  await eventually(async () => expect(await processes()).toEqual([]))
})

it('starts where the folder for passing files is missing', async () => {
  const first = start(program(directory, pages), { TMPDIR: '/nonexistent' })
  await first.says('open')
  first.kill('SIGTERM')
  await first.ended
})

it('ends with its display, and leaves nothing', async () => {
  vi.stubEnv('DISPLAY', '')
  const ownDisplay = await openDisplay()
  const first = start(program(directory, pages))
  await first.says('open')
  ownDisplay.close()
  vi.unstubAllEnvs()
  expect(await first.ended).toBe(1)
  expect(first.said.at(-1)).toEqual(['shut down', 0])
  await eventually(async () => expect(await processes()).toEqual([]))
})

it('ends and says why when there is no display, and does not stand in the way of a later start', async () => {
  const unseen = start(program(directory, pages), { DISPLAY: ':9999' })
  expect(await unseen.ended).toBe(1)
  expect(unseen.errors()).toMatch(/The browser cannot start.*DISPLAY/s)
  const seen = start(program(directory, pages))
  await seen.says('open')
  seen.kill('SIGTERM')
  await seen.ended
})

it('runs once for each data directory and hands later launches over', async () => {
  const first = start(program(directory, pages), HIDDEN)
  await first.says('open')
  const launches = ['a b', 'ä://link'].map((link) => start(program(directory, pages, link)))
  for (const launch of launches) expect(await launch.ended).toBe(0)
  expect(launches.map(({ said }) => said[0])).toEqual([['not alone'], ['not alone']])
  await first.says('second', [directory, pages, 'a b'])
  await first.says('second', [directory, pages, 'ä://link'])
  first.kill('SIGTERM')
  await first.ended
})

it('runs on when nobody reads any longer what it prints', async () => {
  const first = start(program(directory, pages), HIDDEN)
  await first.says('open')
  first.stopListening()
  const launch = start(program(directory, pages))
  expect(await launch.ended).toBe(0)
  first.kill('SIGTERM')
  expect(await first.ended).toBe(0)
})

it('starts again when somebody launches it while it still ends', async () => {
  const hold = join(directory, 'hold')
  await writeFile(hold, '')
  const first = start(program(directory, pages))
  await first.says('open')
  first.kill('SIGTERM')
  await first.says('shut down', 0)
  const launch = start(program(directory, pages, 'again'))
  expect(await launch.ended).toBe(0)
  await rm(hold)
  const openings = () => first.said.filter((words) => String(words) === 'open')
  await eventually(() => expect(openings()).toHaveLength(2))

  const [id] = await processes('again')
  process.kill(Number(id), 'SIGTERM')
  await first.ended
})

/** A desktop session of its own with a keyring that unlocks with an empty password. */
const withKeyring = (...command: string[]) => {
  const unlocked =
    'echo | gnome-keyring-daemon --unlock --components=secrets >/dev/null && exec "$@"'
  return ['dbus-run-session', '--', 'sh', '-c', unlocked, 'sh', ...command]
}

it('keeps its key in the system’s keychain from one start to the next', async () => {
  const home = { PACKAGED: 'yes', XDG_DATA_HOME: join(directory, 'home') }
  const first = start(withKeyring(...program(directory)), home)
  await first.ended
  const [[kept]] = first.said as [[{ isAvailable: boolean; sealed: string }]]
  expect(kept).toMatchObject({ isAvailable: true, sealed: expect.stringMatching(/^01\w{80,}$/) })

  const second = start(withKeyring(...program(directory)), { ...home, SEALED: kept.sealed })
  await second.ended
  expect(second.said).toMatchObject([[{ known: 'refresh token' }], ['shut down', 0]])
})

it('does without a keychain in development only', async () => {
  const env = { DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nonexistent' }
  const packaged = start(program(directory), { ...env, PACKAGED: 'yes' })
  await packaged.ended
  expect(packaged.said[0]).toMatchObject([{ isAvailable: false }])

  // What a full disk leaves.
  await writeFile(join(directory, 'development-key'), '')
  const first = start(program(directory), env)
  await first.ended
  const [[{ sealed }]] = first.said as [[{ sealed: string }]]
  const second = start(program(directory), { ...env, SEALED: sealed })
  await second.ended
  expect(second.said[0]).toMatchObject([{ isAvailable: true, known: 'refresh token' }])
  const permissions = execFileSync('stat', ['-c', '%a', join(directory, 'development-key')])
  expect(String(permissions).trim()).toBe('600')
})
