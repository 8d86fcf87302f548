/*
 * Runs file operations through LocalFiles while a child process swaps parts of their path for
 * links that lead outside. Each test gets a fresh tree with a readable folder, an outside folder
 * holding a secret and a set of links, and the swapper starts once the folder is open. The attack
 * helper repeats an operation and counts the rounds in which its result or the disk shows that it
 * got out. A first test reads by plain path to prove that the swapping does lead out.
 */
import { fork, type ChildProcess } from 'node:child_process'
import {
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { readFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { attackRounds } from '@shared/testing/attack'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { openLocalFiles, sha256, type LocalFiles } from '.'

/** Set `ATTACK_ROUNDS` to a large number after a change of how files are reached. */
const ROUNDS = attackRounds(300)
/**
 * With 300 rounds this gives 60,000 + 15,000 = 75,000 ms.
 */
const TIME_LIMIT_MS = 60_000 + ROUNDS * 50

describe.runIf(process.platform === 'linux')(
  'while another program swaps directories and files for links',
  { timeout: TIME_LIMIT_MS },
  () => {
    let base: string
    let files: LocalFiles
    let swapper: ChildProcess
    /** The same place, however its path is swapped. */
    let real: (name: string) => string
    // An edit that replaces the outside file by one with the same text would go unnoticed by
    // content, but the inode changes.
    let secretInode: number
    const outside = (name: string) => join(base, 'out/b', name)

    beforeEach(async () => {
      base = mkdtempSync(join(tmpdir(), 'attack-'))
      for (const path of ['in/a/b', 'out/b', 'links']) {
        mkdirSync(join(base, path), { recursive: true })
      }
      writeFileSync(join(base, 'in/a/b/text'), 'inside')
      writeFileSync(outside('text'), 'SECRET')
      secretInode = lstatSync(outside('text')).ino
      // Each link suits one level of in/a/b/text. With links/a in the place of in/a, that path
      // ends at out/b/text and yields SECRET.
      symlinkSync(join(base, 'out'), join(base, 'links/a'))
      symlinkSync(join(base, 'out/b'), join(base, 'links/b'))
      symlinkSync(outside('text'), join(base, 'links/text'))
      files = await openLocalFiles(join(base, 'in'))
      // Opened before the swapper starts, so the descriptor stays on the true in/a/b. Opened
      // later, it might already point outside.
      const b = openSync(join(base, 'in/a/b'), 'r')
      real = (name) => `/proc/self/fd/${b}/${name}`
      swapper = fork(new URL('testing/swapper.mjs', import.meta.url), [base])
      // The first message shows that the swapper is running; without the wait, early rounds could
      // pass unattacked.
      await new Promise((resolve) => swapper.once('message', resolve))
    })
    afterEach(async () => {
      swapper.kill('SIGKILL')
      // The tree is removed only after the swapper has gone, since it could still be moving
      // entries during the removal.
      await new Promise((resolve) => swapper.once('exit', resolve))
      await files.close()
      rmSync(base, { recursive: true, force: true })
    })

    /** Runs the operation again and again; returns how often it left the folder. */
    async function attack(
      operate: (round: number) => Promise<unknown>,
      hasEscaped: (result: unknown, round: number) => boolean,
    ): Promise<number> {
      let escapes = 0
      for (let round = 0; round < ROUNDS; round++) {
        // Failures are expected, as an operation may meet a link or a missing name. The check
        // follows even then, because an operation may have changed something outside before it
        // failed.
        const result = await operate(round).catch(() => null)
        if (hasEscaped(result, round)) escapes += 1
      }
      return escapes
    }
    const isSecret = (result: unknown) => JSON.stringify(result ?? '').includes('SECRET')
    const textOf = async (path: string) => String((await files.read(path)).bytes)

    it('a read by path is led out, so the attack is real', async ({ signal }) => {
      async function readByPath() {
        for (const path of ['in/a', 'in/a/b', 'in/a/b/text'])
          if (lstatSync(join(base, path)).isSymbolicLink()) throw new Error('link')
        return String(await readFile(join(base, 'in/a/b/text')))
      }
      // Chance says in which round, and a busy machine needs many.
      let text: string | null = null
      // There is no expectation here: reading SECRET ends the loop and passes the test. If that
      // never happens, the time limit fails it, and the aborted signal stops the loop.
      while (text !== 'SECRET' && !signal.aborted) text = await readByPath().catch(() => null)
    })

    it.each<[string, (round: number) => Promise<unknown>, (r: unknown, round: number) => boolean]>([
      ['reads', () => textOf('a/b/text'), isSecret],
      ['reads of a passing hard link', () => textOf('a/b/hard'), isSecret],
      ['pages', () => files.readPage('a/b/text', {}), isSecret],
      [
        'uploads',
        async () => {
          // The hash is that of the outside text, and a round counts as an escape when staging
          // with it succeeds.
          const copy = { sha256: sha256('SECRET'), maxBytes: 100 }
          await (await files.stage('a/b/text', copy)).discard()
          return 'SECRET'
        },
        isSecret,
      ],
      [
        'new files',
        (round) => files.write(`a/b/new-${round}`, 'x'),
        (_, round) => existsSync(outside(`new-${round}`)),
      ],
      [
        'edits',
        () => files.edit('a/b/text', { oldText: 'i', newText: 'i' }),
        () => lstatSync(outside('text')).ino !== secretInode,
      ],
      [
        'deletions',
        async () => {
          // Both files are made anew each round with the same content, so the hash fits either one
          // and cannot itself prevent a wrong deletion. The inner one is written through real,
          // which works while the path is swapped.
          writeFileSync(outside('old'), 'old')
          writeFileSync(real('old'), 'old')
          await files.delete('a/b/old', sha256('old'))
        },
        () => !existsSync(outside('old')),
      ],
    ])('%s stay inside', async (_, operate, hasEscaped) => {
      expect(await attack(operate, hasEscaped)).toBe(0)
      expect(readFileSync(outside('text'), 'utf8')).toBe('SECRET')
    })
  },
)
