import { execFile } from 'node:child_process'
import { createHash } from 'node:crypto'
import { createWriteStream, realpathSync, renameSync, rmSync, symlinkSync } from 'node:fs'
import { mkdtemp, readdir, readlink, rename, rm, statfs } from 'node:fs/promises'
import { join, relative, sep } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { promisify } from 'node:util'
import type { Release } from './feed'

const run = promisify(execFile)

const START_PATIENCE_MS = 60_000
/** For the package, for what is in it, and for the person's own work meanwhile. */
const ROOM_NEEDED = 500e6

/** Its words are for people. */
export class UpdateError extends Error {}

/**
 * A folder of the person's own, with a folder for each version. Three links say which one launcher.sh
 * starts: `next` is started once, as `tried`, and stays as `current`.
 */
export function createVersions(directory: string, name: string) {
  // The program knows itself by its real path.
  const folder = realpathSync(directory)
  const at = (entry: string) => join(folder, entry)
  /** ".." when the installed package runs, and none of these. */
  const running = relative(folder, process.execPath).split(sep)[0] ?? ''

  /** In one step: whatever happens, the launcher finds the old version or the new one. */
  function point(link: 'next' | 'tried', version: string) {
    rmSync(at('link'), { force: true })
    symlinkSync(version, at('link'))
    renameSync(at('link'), at(link))
  }

  async function download({ url, size, sha512 }: Release['file'], target: string) {
    const response = await fetch(url)
    if (!response.ok || !response.body) throw new UpdateError('The update is not there.')
    const hash = createHash('sha512')
    let received = 0
    async function* measure(chunks: AsyncIterable<Uint8Array>) {
      for await (const chunk of chunks) {
        received += chunk.length
        if (received > size) return
        hash.update(chunk)
        yield chunk
      }
    }
    await pipeline(response.body, measure, createWriteStream(target))
    if (received !== size || hash.digest('base64') !== sha512) {
      throw new UpdateError('The update arrived damaged.')
    }
  }

  async function starts(tree: string, version: string) {
    const program = join(tree, 'usr/lib', name)
    const answer = run(join(program, name), [join(program, 'main/index.js'), '--version'], {
      timeout: START_PATIENCE_MS,
    })
    return (await answer.catch(() => null))?.stdout.trim() === version
  }

  return {
    /**
     * Whoever looks for updates can be replaced by a better version, so it stays. Returns the version that
     * was tried and never came so far.
     */
    async judge(): Promise<string | null> {
      const tried = await readlink(at('tried')).catch(() => null)
      if (tried !== running) return tried
      await rename(at('tried'), at('current'))
      return null
    },

    async removeAllBut(wanted: string | null) {
      const kept = ['current', 'tried', running, wanted]
      const entries = (await readdir(folder)).filter((entry) => !kept.includes(entry))
      await Promise.all(entries.map((entry) => rm(at(entry), { recursive: true, force: true })))
    },

    /** Puts a new version beside the one that runs, and sees whether it starts on this machine. */
    async add({ version, file }: Release) {
      if ((await readdir(folder)).includes(version)) return
      const { bavail, bsize } = await statfs(folder)
      if (bavail * bsize < ROOM_NEEDED) {
        throw new UpdateError('The disk is too full for the update.')
      }
      const workplace = await mkdtemp(at('new-'))
      try {
        const [archive, tree] = [join(workplace, 'archive'), join(workplace, 'tree')]
        await download(file, archive)
        await run('dpkg-deb', ['--extract', archive, tree])
        if (!(await starts(tree, version))) {
          point('tried', version)
          throw new UpdateError('The new version does not start on this machine.')
        }
        // After a power cut the new name must not stand for empty files.
        await run('sync', ['--file-system', tree])
        await rename(tree, at(version))
      } finally {
        await rm(workplace, { recursive: true, force: true })
      }
    },

    startNext: (version: string) => point('next', version),
  }
}
