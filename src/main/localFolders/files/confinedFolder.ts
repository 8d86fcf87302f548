import { constants as C } from 'node:fs'
import { lstat, open, readlink, stat, type FileHandle } from 'node:fs/promises'
import { LocalFileError, systemCodeOf, toLocalFileError } from './errors'

const DIRECTORY = C.O_RDONLY | C.O_DIRECTORY
const FOLDER = DIRECTORY | C.O_NOFOLLOW

/** Linux looks the name up in the open directory itself, wherever that directory's path leads by now. */
export const at = (folder: FileHandle, name = '') => `/proc/self/fd/${folder.fd}/${name}`

/** Where the open file or directory stands now. */
export const pathOf = (file: FileHandle) => readlink(`/proc/self/fd/${file.fd}`)

/**
 * A folder that no operation can be led out of by swapping directories and links meanwhile: each
 * component is opened from the one before it, never by a path, and no link is followed.
 */
export class ConfinedFolder {
  private users = 0
  private isClosed = false

  private constructor(
    readonly path: string,
    private readonly root: FileHandle,
  ) {}

  static async open(path: string): Promise<ConfinedFolder> {
    const root = await open(path, DIRECTORY)
    return new ConfinedFolder(await pathOf(root), root)
  }

  /**
   * Waits for running operations: the number of a closed handle soon belongs to another directory, and
   * an operation would go on there.
   */
  async close(): Promise<void> {
    if (this.isClosed) return
    this.isClosed = true
    if (this.users === 0) await this.root.close()
  }

  /** False once the folder was moved, deleted or replaced: its handle would still reach the old one. */
  async isStillThere(): Promise<boolean> {
    return this.use(async (root) => {
      const then = await root.stat({ bigint: true })
      const now = await stat(this.path, { bigint: true }).catch(() => null)
      return now?.ino === then.ino && now.dev === then.dev
    })
  }

  /** Runs with the folder itself. */
  async use<T>(run: (root: FileHandle) => Promise<T>): Promise<T> {
    if (this.isClosed) throw new LocalFileError('local_host_unavailable')
    this.users += 1
    try {
      return await run(this.root)
    } finally {
      this.users -= 1
      if (this.isClosed && this.users === 0) await this.root.close()
    }
  }

  /** Runs with the open directory that holds the last component, and that component's name. */
  inParent<T>(
    names: readonly string[],
    run: (parent: FileHandle, name: string) => Promise<T>,
  ): Promise<T> {
    return this.use(async (root) => {
      let folder = root
      try {
        for (const name of names.slice(0, -1)) {
          const next = await openDirectory(folder, name)
          if (folder !== root) await folder.close()
          folder = next
        }
        return await run(folder, names.at(-1) ?? '')
      } catch (error) {
        throw toLocalFileError(error)
      } finally {
        if (folder !== root) await folder.close()
      }
    })
  }
}

async function openDirectory(folder: FileHandle, name: string): Promise<FileHandle> {
  try {
    return await open(at(folder, name), FOLDER)
  } catch (error) {
    if (systemCodeOf(error) !== 'ENOTDIR') throw error
    const found = await lstat(at(folder, name))
    throw new LocalFileError(found.isSymbolicLink() ? 'symlink_not_allowed' : 'not_directory')
  }
}
