import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import type { FileHandle } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import type { LocalFiles } from '../files'
import { checkDirectoryChanges } from './directoryChange'
import { createOutputFile, type OutputFile } from './outputFile'
import { killMarked, killTree, markOf } from './processTree'
import { CommandRefusal } from './refusal'

const TIMEOUT_MS = 30_000
const MAX_LENGTH = 32_000
const PREVIEW_BYTES = 50_000
const MAX_OUTPUT_BYTES = 64 * 1024 ** 2
/** A process that got away may hold the output open for ever. */
const LAST_WORDS_MS = 500
/** What the program sets for itself is no business of a command. */
const OWN_VARIABLE = /^LOOMWELL_/

type Failure = 'timeout' | 'cancelled' | 'output_limit' | 'io_error'

/** What agents read of a command. It never says where the folder is. */
export interface CommandRecord {
  ok: boolean
  command: string
  effect_started: boolean
  cwd: '.'
  exit_code: number | null
  signal: string | null
  output_bytes: number
  output_sha256: string
  truncated: boolean
  /** Holds the output after the first 50,000 bytes. */
  remainder_path: string | null
  failure: Failure | null
  output: string
}

export interface CommandOptions {
  /** By which its processes are found again. */
  id: string
  conversationId: string
  files: Pick<LocalFiles, 'root' | 'useRoot'>
  signal: AbortSignal
  timeoutMs?: number
}

/** Runs a command in the folder and ends all of it when its time is over. Rejects with a `CommandRefusal` before it starts. */
export async function runCommand(command: string, options: CommandOptions): Promise<CommandRecord> {
  const { files, signal } = options
  if (command.trim() === '' || command.length > MAX_LENGTH || command.includes('\0')) {
    throw new CommandRefusal('invalid_command')
  }
  let isStarting = false
  try {
    return await files.useRoot(async (root) => {
      checkDirectoryChanges(command, files.root)
      if (signal.aborted) throw new CommandRefusal('cancelled')
      isStarting = true
      const rest = await createOutputFile()
      try {
        return await run(command, root, rest, options)
      } finally {
        await rest.close()
      }
    })
  } catch (error) {
    throw isStarting || error instanceof CommandRefusal
      ? error
      : new CommandRefusal(signal.aborted ? 'cancelled' : 'invalid_local_folder')
  }
}

async function run(
  command: string,
  root: FileHandle,
  rest: OutputFile,
  { id, conversationId, signal, timeoutMs = TIMEOUT_MS }: CommandOptions,
): Promise<CommandRecord> {
  const inherited = Object.entries(process.env).filter(([name]) => !OWN_VARIABLE.test(name))
  const child = spawn('/bin/sh', ['-c', command], {
    // The command starts in the open folder, wherever its path leads by now.
    cwd: `/proc/self/fd/${root.fd}`,
    env: { ...Object.fromEntries(inherited), ...markOf(id, conversationId) },
    detached: true,
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  // Attached before anything else: nobody would hear of a command that could not start, and the program would end.
  const ended = new Promise<void>((resolve) => {
    child.once('close', () => resolve())
    child.once('error', () => {
      stop('io_error')
      resolve()
    })
  })
  // There are none when too many files are open.
  const pipes = [child.stdout, child.stderr].filter(Boolean)
  let failure: Failure | null = null
  function stop(reason: Failure) {
    if (failure) return
    failure = reason
    void endTree()
      .catch((error) => console.error('[localFolders] A command may still be running', error))
      .then(() => pipes.forEach((pipe) => pipe.destroy()))
  }
  async function endTree() {
    if (!child.pid) return
    await killTree(id, child.pid)
    await wait(LAST_WORDS_MS)
    // A process that is only just starting has no environment yet, and no mark.
    await killMarked(id)
  }
  const cancel = () => stop('cancelled')
  const timer = setTimeout(() => stop('timeout'), timeoutMs)
  signal.addEventListener('abort', cancel)
  if (signal.aborted) cancel()

  const output = collectOutput(rest)
  let written = Promise.resolve()
  async function take(chunk: Buffer) {
    if (failure) return
    if (output.hasRoomFor(chunk)) await output.add(chunk)
    else stop('output_limit')
  }
  for (const pipe of pipes) {
    pipe.on('data', (chunk: Buffer) => {
      // One chunk at a time, so that a command that prints fast doesn't fill the memory.
      for (const each of pipes) each.pause()
      written = written.then(() => take(chunk)).catch(() => stop('io_error'))
      void written.then(() => pipes.forEach((each) => each.resume()))
    })
  }
  try {
    await ended
    await written
  } finally {
    clearTimeout(timer)
    signal.removeEventListener('abort', cancel)
  }
  const { exitCode: exit_code, signalCode } = child
  return {
    ok: failure === null && exit_code === 0,
    command,
    effect_started: child.pid !== undefined,
    cwd: '.',
    exit_code,
    signal: signalCode,
    ...output.end(failure),
  }
}

function collectOutput(rest: OutputFile) {
  const digest = createHash('sha256')
  const preview: Buffer[] = []
  let total = 0
  return {
    hasRoomFor: (chunk: Buffer) => total + chunk.length <= MAX_OUTPUT_BYTES,
    async add(chunk: Buffer) {
      const shown = chunk.subarray(0, Math.max(0, PREVIEW_BYTES - total))
      total += chunk.length
      digest.update(chunk)
      preview.push(shown)
      if (shown.length < chunk.length) await rest.append(chunk.subarray(shown.length))
    },
    end(failure: Failure | null) {
      const truncated = total > PREVIEW_BYTES
      return {
        output_bytes: total,
        output_sha256: digest.digest('hex'),
        truncated,
        remainder_path: truncated ? rest.path : null,
        failure,
        output: new TextDecoder('utf-8', { ignoreBOM: true }).decode(Buffer.concat(preview)),
      }
    },
  }
}
