import { createSerialQueue } from '@shared/async/queue'
import { SpeechError } from '../../protocol/speechError'
import { NO_MICROPHONE, type AudioSource, type Capture, type CaptureListener } from '../audioSource'
import { recordDevice, type DeviceCapture } from './capture'
import { pactl, subscribeToServer } from './pactl'
import {
  hasMicrophone,
  readMicrophones,
  readMicrophoneUsers,
  recordingOf,
  sourceNumber,
} from './records'

const listSources = () => pactl('-f', 'json', 'list', 'sources')
const listRecordings = () => pactl('-f', 'json', 'list', 'source-outputs')

interface Replacement {
  /** The changes of the sound server that may bring it. */
  after: RegExp
  /** Whether another device has to be recorded from now on. */
  isDue(capture: DeviceCapture): Promise<boolean>
  reason: string
}

/** Records a device until another one takes its place, and then says that the sound is lost. */
async function recordUntilReplaced(
  device: string | null,
  listener: CaptureListener,
  { after, isDue, reason }: Replacement,
): Promise<Capture> {
  const capture = await recordDevice(device, listener)
  let isOver = false
  const look = async () => {
    if (isOver || !(await isDue(capture)) || isOver) return
    await stop()
    listener.onLost(reason)
  }
  const unfollow = subscribeToServer((change) => {
    if (after.test(change)) look().catch(() => undefined)
  })
  async function stop() {
    isOver = true
    unfollow()
    await capture.stop()
  }
  return { stop }
}

/** Without one, whatever is recorded as the microphone is what the computer plays. */
let hadMicrophone = true

async function listWithMicrophone(): Promise<string> {
  const sources = await listSources()
  hadMicrophone = hasMicrophone(sources)
  if (!hadMicrophone) throw new SpeechError('No microphone is connected.', NO_MICROPHONE)
  return sources
}

/**
 * A headset that was chosen may lie in a drawer: then the system's own choice has to do until it is back. Without any
 * microphone, the sound server would offer what the computer plays.
 */
async function recordMicrophone(chosen: string | null, listener: CaptureListener) {
  const listed = listWithMicrophone()
  const findChosen = (sources: string) => (chosen === null ? null : sourceNumber(sources, chosen))
  // Nobody who speaks at once waits for the list, unless there was no microphone just now.
  const recorded = chosen === null && hadMicrophone ? null : findChosen(await listed)
  const capture = recordUntilReplaced(recorded === null ? null : chosen, listener, {
    after: /on source #|start/,
    async isDue() {
      const sources = await listSources()
      const found = findChosen(sources)
      hadMicrophone = hasMicrophone(sources)
      // Each time that it is plugged in, it gets another number.
      return (found !== null && found !== recorded) || !hadMicrophone
    },
    reason: 'the microphones have changed',
  })
  // Whoever asked hears of its failure once the list is there.
  capture.catch(() => undefined)
  try {
    await listed
  } catch (error) {
    capture.then(({ stop }) => stop()).catch(() => undefined)
    throw error
  }
  return capture
}

const preferredSpeaker = async () => (await pactl('get-default-sink')).trim()

/** Records what the computer plays, also when headphones take the place of the speaker. */
async function recordSpeaker(listener: CaptureListener): Promise<Capture> {
  const speaker = await preferredSpeaker()
  const device = `${speaker}.monitor`
  /** When a microphone is plugged in, the sound server may have us record that instead. */
  async function stay({ processId }: DeviceCapture) {
    const [outputs, sources] = await Promise.all([listRecordings(), listSources()])
    const own = recordingOf(outputs, processId)
    if (own && own.source !== sourceNumber(sources, device))
      await pactl('move-source-output', String(own.index), device)
  }
  return recordUntilReplaced(device, listener, {
    after: /on server|'change' on source-output/,
    async isDue(capture) {
      if ((await preferredSpeaker()) !== speaker) return true
      return stay(capture).then(
        () => false,
        () => true,
      )
    },
    reason: 'another speaker is used now',
  })
}

/** The sound of a Linux desktop: PulseAudio, and PipeWire in its name. */
export const pulseSource: AudioSource = {
  async devices() {
    const [sources, preferred] = await Promise.all([listSources(), pactl('get-default-source')])
    return readMicrophones(sources, preferred.trim())
  },

  async capture(source, listener) {
    return source === 'system'
      ? recordSpeaker(listener)
      : recordMicrophone(source.microphone, listener)
  },

  watchUse(onChange) {
    const inOrder = createSerialQueue()
    let known = ''
    const look = async () => {
      const [outputs, sources] = await Promise.all([listRecordings(), listSources()])
      const apps = readMicrophoneUsers(outputs, sources)
      if (apps.join('\n') === known) return
      known = apps.join('\n')
      onChange(apps)
    }
    return subscribeToServer((change) => {
      // A server that is away for a moment says so again when it is back.
      if (/source-output|start/.test(change)) inOrder(look).catch(() => undefined)
    })
  },
}
