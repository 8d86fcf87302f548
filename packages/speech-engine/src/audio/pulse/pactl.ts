import { execFile, spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import { promisify } from 'node:util'
import { SpeechError } from '../../protocol/speechError'

const run = promisify(execFile)
/** What the tools say is read here, so they say it in English. */
export const env = () => ({ ...process.env, LC_ALL: 'C' })
const RESTART_MS = 5000

/** How the sound server knows our own recordings. */
export const CLIENT_NAME = 'Loomwell'

export const SERVER_IS_SILENT = 'The sound server does not answer.'

/** Words a missing tool for people. */
export const toolMissing = () =>
  new SpeechError(
    'The microphone cannot be reached: install the package "pulseaudio-utils".',
    'audio-tools-missing',
  )

const isMissing = (error: unknown) =>
  error instanceof Error && 'code' in error && error.code === 'ENOENT'

export async function pactl(...args: string[]): Promise<string> {
  try {
    const { stdout } = await run('pactl', args, { env: env(), maxBuffer: 16 * 1024 * 1024 })
    return stdout
  } catch (error) {
    if (isMissing(error)) throw toolMissing()
    throw new SpeechError(SERVER_IS_SILENT, 'audio-server')
  }
}

/** Tells of every change in the sound server, and once at the beginning. Follows it when it is started anew. */
export function subscribeToServer(onChange: (what: string) => void): () => void {
  let isOver = false
  let timer: NodeJS.Timeout | undefined
  let child: ReturnType<typeof start>
  function start() {
    const subscription = spawn('pactl', ['subscribe'], {
      env: env(),
      stdio: ['ignore', 'pipe', 'ignore'],
    })
    createInterface({ input: subscription.stdout }).on('line', onChange)
    subscription.on('error', () => {})
    subscription.on('close', () => {
      if (!isOver) timer = setTimeout(() => (child = start()), RESTART_MS)
    })
    onChange('start')
    return subscription
  }
  child = start()
  return () => {
    isOver = true
    clearTimeout(timer)
    child.kill()
  }
}
