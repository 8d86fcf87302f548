import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { fileURLToPath } from 'node:url'
import { expect, it, onTestFinished } from 'vitest'
import { showOutput } from '../support/showOutput'

const built = (program: string) =>
  fileURLToPath(new URL(`../../dist/main/${program}`, import.meta.url))

const script = fileURLToPath(new URL('../../scripts/start.mjs', import.meta.url))

it.each(['sample.js', 'index.js'])(
  '%s ends with whoever started it, even before it has begun',
  async (name) => {
    const home = await mkdtemp(join(tmpdir(), 'starter-'))
    const program = spawn(process.execPath, [built(name)], {
      stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
      env: { ...process.env, SAMPLE_PORT: '0', XDG_CONFIG_HOME: home, XDG_DATA_HOME: home },
    })
    showOutput(program)
    const ended = once(program, 'exit')
    onTestFinished(async () => {
      program.kill()
      await ended
      await rm(home, { recursive: true, force: true, maxRetries: 10 })
    })
    program.disconnect()
    expect(await ended).toEqual([0, null])
  },
)

it('says that another program has its port, whatever that answers', async () => {
  const other = createServer((_, response) => response.end('Welcome')).listen(0, '127.0.0.1')
  onTestFinished(() => void other.close())
  await once(other, 'listening')
  const { port } = other.address() as AddressInfo
  const env = { ...process.env, SAMPLE_PORT: String(port), DISPLAY: '', WAYLAND_DISPLAY: '' }
  const started = spawn(process.execPath, [script], { env, stdio: ['ignore', 'ignore', 'pipe'] })
  const [said, [code]] = await Promise.all([text(started.stderr), once(started, 'exit')])
  expect([said, code]).toEqual([expect.stringContaining(`Port ${port} is taken.`), 1])
})

it.each(['ftp://team.example', 'https://team.example/path', 'two words'])(
  'ends with one line when it is started with %j',
  (address) => {
    const { status, stderr } = spawnSync(process.execPath, [script, address], { encoding: 'utf8' })
    expect([status, stderr.trim().split('\n')]).toEqual([1, [expect.stringContaining(address)]])
  },
)
