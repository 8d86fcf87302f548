/*
 * Tests the check on directory changes as plain text, and then runs real shell commands in a
 * temporary folder. The second group covers how commands end, which processes are killed with
 * them, where long output goes and when a command is refused. It reads /proc and is therefore
 * limited to Linux. Each of its tests gets a fresh folder, opened before and closed after.
 */
import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { waitUntil } from '../../testing/waitUntil'
import { openLocalFiles, sha256, type LocalFiles } from '../files'
import { checkDirectoryChanges } from './directoryChange'
import { killMarked, markOf } from './processTree'
import { runCommand } from './runCommand'

it('lets commands change to directories of the folder only', () => {
  const codeOf = (command: string) => {
    try {
      checkDirectoryChanges(command, '/home/maria/photos')
      return 'allowed'
    } catch (error) {
      return (error as { code: string }).code
    }
  }
  // Resolved against /home/maria/photos, "../photos-2" gives /home/maria/photos-2, which shares
  // the beginning of the name but is outside. "echo cd" is refused although it is harmless, since
  // any bare word "cd" counts, whereas the quoted "cd .." is a single word and passes.
  const outcomes = {
    allowed: ['cd sub && ls', 'cd /tmp/x', 'cd .', "(cd 'a b'; ls)", 'echo "cd .."', 'ls abcd'],
    cwd_outside_local_folder: ['cd ..', 'cd /', 'cd "../photos-2"', 'ls;cd ..', 'chdir sub/../..'],
    unsupported_cwd_change: [
      'cd',
      'cd ~',
      'cd -',
      'cd $HOME',
      'cd `pwd`',
      'echo cd',
      'cd ""',
      'cd && ls',
      'cd \\/',
    ],
  }
  for (const [outcome, commands] of Object.entries(outcomes)) {
    // The command is part of both sides, so that a failure shows which one it was.
    for (const command of commands) expect([command, codeOf(command)]).toEqual([command, outcome])
  }
})

describe.runIf(process.platform === 'linux')('a command in the folder', () => {
  let base: string
  let files: LocalFiles
  // Each run gets an id of its own, so that ending one command cannot hit the processes of
  // another.
  const run = (command: string, timeoutMs?: number, signal = new AbortController().signal) =>
    runCommand(command, { id: randomUUID(), conversationId: 'chat', files, signal, timeoutMs })

  beforeEach(async () => {
    base = mkdtempSync(join(tmpdir(), 'run-command-'))
    await mkdir(join(base, 'in'))
    files = await openLocalFiles(join(base, 'in'))
  })
  afterEach(async () => {
    await files.close()
    rmSync(base, { recursive: true, force: true })
  })

  /** Starts a command and disconnects the folder once the command has created the file "ready". */
  async function interrupt(command: string, whenReady?: () => Promise<unknown>) {
    const ending = new AbortController()
    // Ten minutes, so that the time limit cannot come before the abort and change the reported
    // failure.
    const running = run(command, 600_000, ending.signal)
    await waitUntil(() => existsSync(join(base, 'in', 'ready')))
    await whenReady?.()
    ending.abort()
    return running
  }

  it('ends with everything that it started, also what left its process group', async () => {
    // Starts three sleepers: one in the process group, one in a session of its own, and one whose
    // starting subshell has already gone. Killing the group reaches just the first; the others
    // have to be found by their mark. The final "wait" keeps the shell alive until it is
    // interrupted.
    const result = await interrupt(
      'sleep 600 & setsid sleep 600 & (setsid sh -c "sleep 600; true" &) ; echo $AGENT_COMMAND > mark; touch ready; wait',
    )
    expect(result).toMatchObject({
      ok: false,
      failure: 'cancelled',
      signal: 'SIGKILL',
      exit_code: null,
    })
    // Lists processes that still carry the id saved in "mark". The search runs under another id,
    // so it does not find itself.
    const look = 'grep -lsz "AGENT_COMMAND=$(cat mark)" /proc/[0-9]*/environ; true'
    await waitUntil(async () => (await run(look)).output === '')
  })

  it('finds its processes again when the program was killed', async () => {
    const left = spawn('sleep', ['60'], { env: { ...process.env, ...markOf('left', 'chat') } })
    const ended = once(left, 'exit')
    await once(left, 'spawn')
    // The mark is compared up to its closing zero byte, so the id "lef" must not match "left".
    await killMarked('lef')
    expect(left.signalCode).toBeNull()
    await killMarked('left')
    expect(await ended).toEqual([null, 'SIGKILL'])
  })

  it('does not wait for a process that hides and holds the output open', async () => {
    const hidden = () => Number(readFileSync(join(base, 'in', 'hidden'), 'utf8'))
    // The process id stays the same while env becomes setsid and then sleep. Only once it is sleep
    // has it both lost its environment and left the group, so interrupting earlier would let it be
    // found.
    const isHidden = () => readFileSync(`/proc/${hidden()}/cmdline`, 'utf8').startsWith('sleep')
    await interrupt('env -i setsid sleep 600 & echo $! > hidden; touch ready; wait', () =>
      waitUntil(isHidden),
    )
    // Cleans up, and also shows that the process had survived: the call throws if it no longer
    // exists.
    process.kill(hidden())
  })

  it('shows 50,000 bytes, keeps the rest for some days in a file that agents can read, and ends what never stops talking', async () => {
    // 600 lines of 100 bytes make 60,000 bytes: 50,000 go to the preview and 10,000 to the file.
    const printed = 'x'.repeat(99).concat('\n').repeat(600)
    const result = await run(`yes ${'x'.repeat(99)} | head -n 600`)
    expect(result).toMatchObject({ ok: true, exit_code: 0, output_bytes: 60_000, truncated: true })
    expect([result.output.length, result.output_sha256]).toEqual([50_000, sha256(printed)])
    const path = result.remainder_path ?? ''
    expect(readFileSync(path, 'utf8')).toBe(printed.slice(50_000))
    expect(await files.readPage(path, { limit: 1 })).toMatchObject({ path, has_more: true })
    const old = join(dirname(path), `outputs-${randomUUID()}.txt`)
    writeFileSync(old, 'read long ago')
    // Dates the file to 1970, far beyond the seven days that files are kept. The next run removes
    // it while preparing its own output file.
    utimesSync(old, 0, 0)
    await run('true')
    expect([existsSync(old), existsSync(path)]).toEqual([false, true])
    rmSync(path)
    // The long time limit leaves the 64 MiB output limit as what ends the command.
    const endless = await run('yes', 600_000)
    expect(endless).toMatchObject({ ok: false, failure: 'output_limit' })
    rmSync(endless.remainder_path ?? '')
  })

  it('starts in the folder, without what belongs to the program, and reports how it ended', async () => {
    vi.stubEnv('LOOMWELL_SECRET', 'hunter2')
    vi.stubEnv('NODE_EXTRA_CA_CERTS', '/company.pem')
    const result = await run('pwd; env >&2; exit 3')
    vi.unstubAllEnvs()
    // A command that fails by itself is not ok but has no failure, which is set just when the
    // program stops it or cannot run it.
    expect(result).toMatchObject({
      ok: false,
      exit_code: 3,
      failure: null,
      truncated: false,
      cwd: '.',
    })
    expect(result.remainder_path).toBeNull()
    expect(result.output.split('\n')[0]).toBe(join(base, 'in'))
    expect(result.output).not.toContain('hunter2')
    expect(result.output).toContain('/company.pem')
  })

  it('is refused when the folder is disconnected before it starts, and stopped when it takes too long', async () => {
    await expect(run('echo', 100, AbortSignal.abort())).rejects.toMatchObject({ code: 'cancelled' })
    // Once started, a command that is stopped resolves with a record; the refusals around it
    // reject.
    expect(await run('sleep 600', 100)).toMatchObject({ failure: 'timeout' })
    await expect(run(' ')).rejects.toMatchObject({ code: 'invalid_command' })
    rmSync(files.root, { recursive: true })
    await expect(run('ls')).rejects.toMatchObject({ code: 'invalid_local_folder' })
    await files.close()
    // The folder can no longer be used, yet the abort takes precedence in the reported code.
    await expect(run('echo', 100, AbortSignal.abort())).rejects.toMatchObject({ code: 'cancelled' })
  })
})
