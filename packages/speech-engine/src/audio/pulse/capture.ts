import { spawn } from 'node:child_process'
import { setTimeout as sleep } from 'node:timers/promises'
import { SpeechError } from '../../protocol/speechError'
import type { Capture, CaptureListener } from '../audioSource'
import { createPcmReader, SAMPLE_RATE } from '../pcm'
import { CLIENT_NAME, env, pactl, SERVER_IS_SILENT, toolMissing } from './pactl'

/** A microphone that gives no sound for this long, while the sound server answers, gives none at all. */
const FIRST_SOUND_MS = 5000
const QUESTION_MS = 250
/** A sound server that hangs does not come back. */
const LONGEST_WAIT_MS = 30_000
/** What was said just before the end is still on its way for this long. */
const TAIL_MS = 80

const FORMAT = [
  `--rate=${SAMPLE_RATE}`,
  '--channels=1',
  '--format=s16le',
  '--raw',
  // Without it some servers deliver nothing for more than a second.
  '--latency-msec=20',
  `--client-name=${CLIENT_NAME}`,
]

export interface DeviceCapture extends Capture {
  /** How the sound server knows it. */
  processId: number | undefined
}

/** Records a device of the sound server; null is the one that it prefers. */
export async function recordDevice(
  device: string | null,
  { onPcm, onLost }: CaptureListener,
): Promise<DeviceCapture> {
  const recorder = spawn('parec', [...FORMAT, ...(device === null ? [] : [`--device=${device}`])], {
    env: env(),
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  let isStopped = false
  let complaint = ''
  let hasSound = () => {}
  const firstSound = new Promise<void>((resolve) => {
    hasSound = resolve
  })
  const closed = new Promise<void>((resolve) => recorder.once('close', () => resolve()))
  const failure = new Promise<never>((_, reject) => {
    recorder.once('error', () => reject(toolMissing()))
    void closed.then(() =>
      reject(new SpeechError(complaint || 'No sound arrives.', 'audio-server')),
    )
  })
  recorder.stderr.on('data', (text: Buffer) => {
    const said = text.toString().trim()
    complaint = /connection/i.test(said) ? SERVER_IS_SILENT : said
  })
  recorder.stdout.on(
    'data',
    createPcmReader((pcm) => {
      hasSound()
      onPcm(pcm)
    }),
  )

  const patience = new AbortController()
  const tooLate = waitForSound(patience.signal).then(() => {
    throw new SpeechError('The microphone did not start.', 'microphone-start-timeout')
  })
  tooLate.catch(() => undefined)
  failure.catch(() => undefined)
  try {
    await Promise.race([firstSound, failure, tooLate])
  } catch (error) {
    recorder.kill()
    throw error
  } finally {
    patience.abort()
  }
  void closed.then(() => {
    if (!isStopped) onLost(complaint || 'The sound ended.')
  })

  return {
    processId: recorder.pid,
    async stop() {
      if (isStopped) return
      isStopped = true
      if (recorder.exitCode !== null || recorder.signalCode !== null) return
      await sleep(TAIL_MS)
      recorder.kill()
      await closed
    },
  }
}

/** On a busy machine everything is late. So the time is taken by the answers of the sound server. */
async function waitForSound(signal: AbortSignal): Promise<void> {
  async function countAnswers() {
    for (let waited = 0; waited < FIRST_SOUND_MS; waited += QUESTION_MS) {
      await sleep(QUESTION_MS, undefined, { signal })
      await pactl('get-default-source').catch(() => undefined)
    }
  }
  await Promise.race([countAnswers(), sleep(LONGEST_WAIT_MS, undefined, { signal })])
}
