import { createHash } from 'node:crypto'
import { once } from 'node:events'
import {
  accessSync,
  constants,
  existsSync,
  linkSync,
  mkdirSync,
  openSync,
  readdirSync,
  rmSync,
} from 'node:fs'
import { link, rename, rm } from 'node:fs/promises'
import { connect, createServer, type Server } from 'node:net'
import { hostname } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { endOnOtherComputer, findOtherComputer, markAsOpen, type OpenMark } from './otherComputers'
import { HIDDEN } from './platform'

export interface InstanceLock {
  release(): Promise<void>
}

const isWindows = process.platform === 'win32'

/**
 * Whoever listens on the socket of a data directory is the program's one instance. A later launch
 * finds it there, hands over its arguments and gets null. Sockets of crashed programs refuse
 * connections and are cleared away, and so are those of other computers once the program has left there: `leave` ends
 * it here for them, and returns whether it does.
 */
export async function lockInstance(
  dataDirectory: string,
  launchArguments: readonly string[],
  onSecondLaunch: (launchArguments: string[]) => void,
  leave: () => boolean,
  // As it is called at the start: it may be renamed meanwhile.
  computer = hostname(),
): Promise<InstanceLock | null> {
  // At once, here and below: the first window waits for it.
  mkdirSync(dataDirectory, { recursive: true, mode: 0o700 })
  checkAccess(dataDirectory)
  const path = isWindows ? pipeName(dataDirectory) : join(shorten(dataDirectory), 'instance')
  for (;;) {
    const server = await listen(path, onSecondLaunch)
    if (server) {
      const mark = markAsOpen(dataDirectory, computer, leave)
      return { release: () => close(server, path, mark) }
    }
    if (await handOver(path, launchArguments)) return null
    const other = await findOtherComputer(dataDirectory, computer)
    if (other) {
      // Nobody has asked for it here, and somebody may be writing over there.
      if (launchArguments.includes(HIDDEN)) return null
      await endOnOtherComputer(dataDirectory, other)
    } else await clearAway(path)
  }
}

/** Files of another user would look like none, and make way for new ones. */
function checkAccess(directory: string) {
  const { R_OK, W_OK, X_OK } = constants
  for (const entry of readdirSync(directory, { withFileTypes: true })) {
    const isFolder = entry.isDirectory()
    // The rest is what a crash has left, and serves nobody.
    if (!isFolder && !entry.name.endsWith('.json')) continue
    const path = join(directory, entry.name)
    try {
      accessSync(path, isFolder ? R_OK | W_OK | X_OK : R_OK)
    } catch (cause) {
      // It may lead to a disk that is not there.
      if (!existsSync(path)) continue
      const remedy = `sudo chown -R ${process.getuid?.()} "${directory}"`
      throw new Error(
        `It may not use ${path}. After a restore, that may belong to another user. This gives it back: ${remedy}`,
        { cause },
      )
    }
  }
}

/** Windows drops a pipe with its last listener, so none is ever left behind. */
const pipeName = (dataDirectory: string) =>
  `\\\\.\\pipe\\${createHash('sha256').update(dataDirectory).digest('hex')}`

/** A socket takes no path of more than 107 bytes, and many a home folder has 60. The handle stays open while we run. */
const shorten = (directory: string) =>
  process.platform === 'linux' ? `/proc/self/fd/${openSync(directory, 'r')}` : directory

/** The finished socket is linked to its name, which fails when the name is taken: two launches never both win. */
async function listen(
  path: string,
  onSecondLaunch: (launchArguments: string[]) => void,
): Promise<Server | null> {
  const server = createServer((socket) => {
    text(socket)
      .then((message) => {
        const launchArguments: unknown = JSON.parse(message)
        if (Array.isArray(launchArguments)) onSecondLaunch(launchArguments.map(String))
      })
      .catch(() => {
        // Whoever came only looked whether anyone is here.
      })
  })
  const ownPath = isWindows ? path : `${path}.${process.pid}`
  if (!isWindows) rmSync(ownPath, { force: true })
  try {
    server.listen(ownPath)
    await once(server, 'listening')
    if (!isWindows) linkSync(ownPath, path)
    return server
  } catch (error) {
    server.close()
    if (isTaken(error)) return null
    throw error
  } finally {
    if (!isWindows) rmSync(ownPath, { force: true })
  }
}

const isTaken = (error: unknown) =>
  error instanceof Error && 'code' in error && ['EEXIST', 'EADDRINUSE'].includes(String(error.code))

async function handOver(path: string, launchArguments: readonly string[]): Promise<boolean> {
  const socket = connect({ path })
  try {
    await once(socket, 'connect')
  } catch {
    return false
  }
  socket.end(JSON.stringify(launchArguments))
  // The other side closes once it has read everything.
  await once(socket, 'close')
  return true
}

/** Moves the dead socket aside first; when a new instance took its name meanwhile, that one goes back. */
async function clearAway(path: string): Promise<void> {
  if (isWindows) return
  const aside = `${path}.${process.pid}.old`
  try {
    await rename(path, aside)
    if (await handOver(aside, [])) await link(aside, path)
  } catch {
    // Someone else cleared it away.
  } finally {
    await rm(aside, { force: true })
  }
}

async function close(server: Server, path: string, mark: OpenMark): Promise<void> {
  if (!isWindows && (await mark.isThere())) {
    await rm(path, { force: true }).catch(() => {
      // The program may not write there any more. Its next start finds nobody behind the socket.
    })
  }
  server.close()
  // Last, for another computer may wait for it.
  mark.remove()
}
