import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { HostWindow } from '@loomwell/desktop-host'
import type { SampleDeployment } from '@loomwell/sample-deployment'
import type { ConnectPreparedResult } from '@shared/bridge'
import { uniqueId } from '@shared/ids/uniqueId'
import { atEnd } from '@shared/testing/atEnd'
import { PATIENCE_MS } from '@shared/testing/patience'
import { startDeployment } from '@shared/testing/startDeployment'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { waitUntil } from '../testing/waitUntil'
import { createTestInstances, type TestInstances } from '../testing/instances'
import { createLocalFolders, type LocalFolders } from '.'
import { sha256 } from './files'

const MARIA = 'maria@northlight.example'
const window = {} as HostWindow

let deployment: SampleDeployment
let client: TestInstances
let base: string
let keychain: { works: boolean }
let folders: LocalFolders
let stopFolders: () => void
/** Makes the running program unable to do anything more, as a crash does. */
let kill: () => void
let conversationId: string

const inside = (name: string) => join(base, 'photos', name)
const dataFile = (name: string) => join(base, 'data', name)

/** The program starts, with what an earlier run left on the disk. */
function launch(): LocalFolders {
  let isAlive = true
  kill = () => {
    isAlive = false
  }
  const started = createLocalFolders({
    dataDirectory: join(base, 'data'),
    dialogs: { openFile: async () => inside('') },
    secrets: {
      async encryptSecret(text) {
        if (!keychain.works || !isAlive) throw new Error('The keychain is locked')
        return Buffer.from(text).toString('hex')
      },
      async decryptSecret(hex) {
        if (!/^[0-9a-f]+$/.test(hex)) throw new Error('Not encrypted')
        return Buffer.from(hex, 'hex').toString()
      },
    },
    clock: client.clock,
    instances: client,
  })
  stopFolders = started.start()
  atEnd(stopFolders)
  return started
}

async function killAndLaunch() {
  kill()
  stopFolders()
  folders = launch()
  await client.sessions.retrySessionNow(client.roster.activeId ?? '')
}

const connect = (more: object = {}) =>
  folders.connectPrepared(
    { conversationId, projectId: null, companyWideSearch: true, approveMode: 'manual', ...more },
    window,
  ) as Promise<ConnectPreparedResult>

function ask(tool: string, args: Record<string, unknown>) {
  const connection = deployment.data.localConnections.get(conversationId)
  if (!connection) throw new Error('No folder is connected')
  return deployment.data.localOperations.run(connection, tool as 'localRead', args)
}

/**
 * Lets the program look for work until this has come true. Time-outs run on the same clock, so the longer
 * a busy machine takes, the slower it goes.
 */
async function afterPolls<T>(answer: () => T | Promise<T>) {
  for (let pauseMs = 10; ; pauseMs *= 1.25) {
    await client.clock.advance(2000)
    const value = await vi.waitUntil(answer, { timeout: pauseMs, interval: 5 }).catch(() => null)
    if (value) return value
    if (pauseMs > PATIENCE_MS / 4) throw new Error('That has not come true.')
  }
}

async function outcomeOf(tool: string, args: Record<string, unknown>) {
  let outcome: unknown
  void ask(tool, args).outcome.then((value) => (outcome = value))
  return afterPolls(() => outcome)
}

const journal = () => {
  const text = readFileSync(dataFile('local-bridge-journal.json'), 'utf8')
  return JSON.parse(Buffer.from(text, 'hex').toString()) as { entries: { phase: string }[] }
}
const requests = (step: string) =>
  deployment.traffic.requests.filter(({ path }) => path.endsWith(`/${step}`))

describe.runIf(process.platform === 'linux')('local folders', () => {
  beforeEach(async () => {
    vi.spyOn(console, 'info').mockImplementation(() => undefined)
    base = mkdtempSync(join(tmpdir(), 'local-folders-'))
    atEnd(() => rmSync(base, { recursive: true, force: true }))
    for (const name of ['photos', 'data']) mkdirSync(join(base, name))
    deployment = await startDeployment()
    client = createTestInstances()
    keychain = { works: true }
    conversationId = uniqueId()
    folders = launch()
    await client.signIn(deployment, MARIA)
  })

  it('lets an agent use every tool, each once', async () => {
    const result = await connect()
    expect(result).toMatchObject({
      error: null,
      conversation: { id: conversationId, title: 'New chat' },
      connection: { folder_name: 'photos', active: true },
      shortcut: { name: 'photos' },
    })
    expect(JSON.stringify(result)).not.toContain('token')

    const text = { path: 'a.md', content: 'one\n' }
    const done = (fields: object) => ({ state: 'done', result: { ok: true, ...fields } })
    expect(await outcomeOf('localWrite', text)).toEqual(
      done({ path: 'a.md', sha256: sha256('one\n'), bytes: 4 }),
    )
    expect(await outcomeOf('localRead', { path: 'a.md' })).toMatchObject(
      done({ content: 'one\n', has_more: false }),
    )
    const edit = { path: 'a.md', oldText: 'one', newText: 'two' }
    expect(await outcomeOf('localEdit', edit)).toMatchObject(done({ sha256: sha256('two\n') }))
    expect(
      await outcomeOf('localRunCommand', { command: 'cat a.md; echo x >> log' }),
    ).toMatchObject(done({ output: 'two\n', cwd: '.', exit_code: 0 }))
    // Too large to travel inside an answer.
    const large = Buffer.alloc(9 * 1024 ** 2, 'loomwell')
    writeFileSync(inside('large.zip'), large)
    for (const [path, bytes] of [
      ['a.md', Buffer.from('two\n')],
      ['large.zip', large],
    ] as const) {
      const expected_sha256 = sha256(bytes)
      const copied = done({ sha256: expected_sha256, bytes: bytes.length })
      const there = { source_path: path, destination_path: `~/${path}`, classification: 'internal' }
      expect(await outcomeOf('localCopyToSpace', { ...there, expected_sha256 })).toMatchObject(
        copied,
      )
      const back = { source_path: `~/${path}`, destination_path: `back-${path}`, expected_sha256 }
      expect(await outcomeOf('localCopyToLocal', back)).toMatchObject(copied)
      expect(sha256(readFileSync(inside(`back-${path}`)))).toBe(expected_sha256)
    }
    const removal = { path: 'a.md', expected_sha256: sha256('two\n') }
    expect(await outcomeOf('localDelete', removal)).toMatchObject(done({ path: 'a.md' }))
    expect(await outcomeOf('localRead', { path: '../data/x' })).toEqual({
      state: 'done',
      result: { ok: false, code: 'invalid_path', recoverable: true },
    })

    expect(readdirSync(inside('')).sort()).toEqual([
      'back-a.md',
      'back-large.zip',
      'large.zip',
      'log',
    ])
    expect(readFileSync(inside('log'), 'utf8')).toBe('x\n')
    await afterPolls(() => journal().entries.length === 0)
  })

  it('does what an agent asks for next without waiting for the next look, and nothing again', async () => {
    await connect()
    const command = { command: 'echo x >> log' }
    const first = ask('localRunCommand', command)
    const second = first.outcome.then(() => ask('localRunCommand', command).outcome)
    await client.clock.advance(2000)
    await first.outcome
    await waitUntil(() => journal().entries[0]?.phase === 'result_ready')
    const isClaimed = () => requests('claim').length === 2
    // Less than the pause between two looks at a folder in which nothing happens.
    for (let looks = 0; !isClaimed() && looks < 7; looks++) {
      await client.clock.advance(250)
      await vi.waitUntil(isClaimed, { timeout: 50 * 3 ** looks, interval: 5 }).catch(() => null)
    }
    expect(isClaimed()).toBe(true)
    expect(await second).toMatchObject({ state: 'done' })
    await afterPolls(() => journal().entries.length === 0)

    const connection = deployment.data.localConnections.get(conversationId)
    for (const record of connection ? deployment.data.localOperations.of(connection) : [])
      record.status = 'queued'
    const looks = requests('operations').length
    await afterPolls(() => requests('operations').length > looks + 1)
    expect(requests('claim')).toHaveLength(2)
    expect(readFileSync(inside('log'), 'utf8')).toBe('x\nx\n')
  })

  it('lets nobody who leaves a deployment wait until it knows', async () => {
    await connect()
    const answer = deployment.faults.hold({ method: 'DELETE', path: /\/connection$/ })
    await folders.revokeInstance(client.roster.activeId ?? '')
    const isLeased = () => deployment.data.localConnections.get(conversationId)?.active
    expect(isLeased()).toBe(true)
    // Nobody removed it, so it is still shown, as one that agents no longer reach.
    expect(await folders.statusForRenderer(conversationId)).toMatchObject({ active: false })
    answer()
    await waitUntil(() => !isLeased())
  })

  it('delivers a result whose receipt was lost after a restart, and does nothing twice', async () => {
    await connect()
    deployment.faults.add({ path: /\/result$/, cut: 'answer', times: 1 })
    await outcomeOf('localRunCommand', { command: 'echo secret >> log' })
    await waitUntil(() => journal().entries[0]?.phase === 'result_ready')
    await killAndLaunch()
    await afterPolls(() => journal().entries.length === 0)
    const [first, second] = requests('result').map(({ body }) => JSON.stringify(body))
    expect(second).toBe(first)
    expect(readFileSync(inside('log'), 'utf8')).toBe('secret\n')
    const file = readFileSync(dataFile('local-bridge-journal.json'), 'utf8')
    expect(file).not.toMatch(/secret|token/)
  })

  it('tells what became of an operation when its folder is disconnected or the program killed', async () => {
    await connect()
    deployment.faults.add({ path: /\/start$/, answer: { status: 500 } })
    const prepared = ask('localRunCommand', { command: 'echo x >> log' })
    await afterPolls(
      () =>
        existsSync(dataFile('local-bridge-journal.json')) &&
        journal().entries[0]?.phase === 'prepared',
    )
    await folders.disconnect(conversationId)
    expect(await folders.statusForRenderer(conversationId)).toBeNull()
    await afterPolls(() => journal().entries.length === 0)
    expect(await prepared.outcome).toEqual({
      state: 'done',
      result: {
        ok: false,
        code: 'local_host_unavailable',
        recoverable: true,
        effect_started: false,
      },
    })
    expect(existsSync(inside('log'))).toBe(false)
  })

  it('ends what a command left running as soon as the person disconnects the folder, not before', async () => {
    await connect()
    await outcomeOf('localRunCommand', { command: 'sleep 600 >/dev/null 2>&1 & echo $! > left' })
    const left = readFileSync(inside('left'), 'utf8').trim()
    const isRunning = () => readFileSync(`/proc/${left}/stat`, 'utf8').includes(') S ')
    await client.clock.advance(120_000)
    expect(isRunning()).toBe(true)
    await folders.disconnect(conversationId)
    await waitUntil(() => !existsSync(`/proc/${left}`) || !isRunning())
  })

  it('never repeats an effect of which nobody knows how it ended', async () => {
    await connect()
    const running = ask('localRunCommand', { command: 'echo x >> log; sleep 30' })
    await afterPolls(() => existsSync(inside('log')))
    await killAndLaunch()
    expect((await afterPolls(() => running.outcome)).state).toBe('uncertain')
    await afterPolls(() => journal().entries.length === 0)
    expect(readFileSync(inside('log'), 'utf8')).toBe('x\n')
  })

  const steps = ['claim', 'start', 'result'] as const
  it.each(
    steps.flatMap((step) =>
      (['request', 'answer'] as const).flatMap((cut) => [
        [step, cut, false] as const,
        [step, cut, true] as const,
      ]),
    ),
  )('has one effect at most when the %s loses its %s (killed: %s)', async (step, cut, isKilled) => {
    await connect()
    deployment.faults.add({ path: new RegExp(`/${step}$`), cut })
    const operation = ask('localRunCommand', { command: 'echo x >> log' })
    // A second look would already go on from here.
    await client.clock.advance(2000)
    await waitUntil(() => requests(step).length > 0)
    if (isKilled) await killAndLaunch()
    await afterPolls(() => journal().entries.length === 0)

    const hasRun = !isKilled || step === 'result'
    expect(existsSync(inside('log')) && readFileSync(inside('log'), 'utf8')).toBe(hasRun && 'x\n')
    // A claim that never arrived leaves nothing to report.
    if (isKilled && step === 'claim' && cut === 'request') return
    expect(await operation.outcome).toMatchObject({ state: 'done', result: { ok: hasRun } })
  })

  it('connects nothing when the folder is replaced meanwhile', async () => {
    const answer = deployment.faults.hold({ method: 'POST', path: /\/connection$/ })
    const setup = connect()
    await waitUntil(() => requests('connection').length > 0)
    renameSync(inside(''), join(base, 'moved'))
    mkdirSync(inside(''))
    answer()
    expect(await setup).toMatchObject({
      conversation: { id: conversationId },
      connection: null,
      error:
        'The selected folder changed or became unavailable during setup. Local access is off; choose the folder again to connect.',
    })
    expect(deployment.data.localConnections.get(conversationId)?.active).toBe(false)
  })

  it('shows a folder of an earlier run as no longer connected, and asks for it only now and then', async () => {
    const { connection } = await connect()
    await killAndLaunch()
    const looks = () => requests('connection').filter(({ method }) => method === 'GET')
    for (let message = 0; message < 3; message++) {
      expect(await folders.statusForRenderer(conversationId)).toMatchObject({
        id: connection?.id,
        active: false,
      })
    }
    expect(looks()).toHaveLength(1)
    await client.clock.advance(15_000)
    await folders.statusForRenderer(conversationId)
    expect(looks()).toHaveLength(2)
  })

  it.each([
    ['closes at once', 3_600_000],
    ['would close before the next heartbeat', 35_000],
  ])('does not connect a folder that the clock of this computer %s', async (_, aheadMs) => {
    vi.spyOn(client.clock, 'now').mockImplementation(() => Date.now() + aheadMs)
    const { connection, error } = await connect()
    expect([connection, error]).toEqual([null, expect.stringMatching(/set the clock/)])
    expect(deployment.data.localConnections.get(conversationId)?.active).toBe(false)
  })

  it('withdraws a lease whose person signed out, or went to another deployment, meanwhile', async () => {
    const harbour = await startDeployment()
    for (const leave of [
      () => client.rosterActions.add(harbour.origin),
      () => client.rosterActions.clearRefreshToken(),
    ]) {
      conversationId = uniqueId()
      const answer = deployment.faults.hold({ method: 'POST', path: /\/connection$/ })
      const setup = connect()
      await waitUntil(() => requests('connection').length > 0)
      await leave()
      answer()
      const { connection, error } = await setup
      expect([connection, error]).toEqual([
        null,
        'The signed-in Deployment changed during setup. Nothing was connected.',
      ])
      expect(deployment.data.localConnections.get(conversationId)?.active).toBe(false)
      deployment.traffic.clear()
      const [first] = client.roster.instances
      await client.rosterActions.switchTo(first?.id ?? '')
    }
  })

  it('replaces a folder, keeps the same one, and offers saved ones to their owner', async () => {
    const { connection, shortcut } = await connect()
    expect(await connect()).toMatchObject({
      conversation: null,
      connection: { id: connection?.id },
    })
    const shortcutId = shortcut?.id
    expect(await folders.listShortcuts()).toEqual([shortcut])
    renameSync(inside(''), join(base, 'moved'))
    expect((await connect({ shortcutId })).error).toMatch(/^This saved folder is missing/)
    mkdirSync(inside(''))
    const next = await connect({ shortcutId })
    expect(next).toMatchObject({ error: null, shortcut })
    await folders.removeShortcut(shortcutId)
    expect((await connect({ shortcutId })).error).toMatch(/^That saved folder is no longer/)
    await expect(connect({ conversationId: '../x' })).rejects.toThrow('invalid_conversation')
  })

  it('refuses folders, and gives up those it has, while no step can be recorded', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => undefined)
    keychain.works = false
    expect(await connect()).toMatchObject({
      connection: null,
      error: expect.stringMatching(/keychain/),
    })
    keychain.works = true
    writeFileSync(dataFile('local-bridge-journal.json'), 'damaged')
    expect(await connect()).toMatchObject({ error: null })
    const aside = readdirSync(join(base, 'data')).find((name) => name.includes('unreadable')) ?? ''
    expect(readFileSync(dataFile(aside), 'utf8')).toBe('damaged')

    keychain.works = false
    ask('localWrite', { path: 'a', content: 'a' })
    await afterPolls(() => deployment.data.localConnections.get(conversationId)?.active === false)
    expect(readdirSync(inside(''))).toEqual([])
    keychain.works = true
    expect(await connect()).toMatchObject({ error: null, connection: { active: true } })
  })
})
