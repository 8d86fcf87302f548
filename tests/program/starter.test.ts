import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, it, onTestFinished } from 'vitest'

const built = (program: string) =>
  fileURLToPath(new URL(`../../dist/main/${program}`, import.meta.url))

it.each(['sample.js', 'index.js'])(
  '%s ends with whoever started it, even before it has begun',
  async (name) => {
    const home = await mkdtemp(join(tmpdir(), 'starter-'))
    const program = spawn(process.execPath, [built(name)], {
      stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
      env: { ...process.env, SAMPLE_PORT: '0', XDG_CONFIG_HOME: home, XDG_DATA_HOME: home },
    })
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

it.each(['ftp://team.example', 'https://team.example/path', 'two words'])(
  'ends with one line when it is started with %j',
  (address) => {
    const script = fileURLToPath(new URL('../../scripts/start.mjs', import.meta.url))
    const { status, stderr } = spawnSync(process.execPath, [script, address], { encoding: 'utf8' })
    expect([status, stderr.trim().split('\n')]).toEqual([1, [expect.stringContaining(address)]])
  },
)
