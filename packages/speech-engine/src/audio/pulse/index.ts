import { createSerialQueue } from '@shared/async/queue'
import type { AudioSource, Capture, CaptureListener } from '../audioSource'
import { recordDevice } from './capture'
import { pactl, subscribeToServer } from './pactl'
import { readMicrophones, readMicrophoneUsers, sourceNumber } from './records'

const listSources = () => pactl('-f', 'json', 'list', 'sources')

interface Replacement {
  /** The changes of the sound server that may bring it. */
  after: RegExp
  /** Whether another device has to be recorded from now on. */
  isDue(): Promise<boolean>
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
    if (isOver || !(await isDue()) || isOver) return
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

/** A headset that was chosen may lie in a drawer: then the system's own choice has to do until it is back. */
async function recordMicrophone(chosen: string | null, listener: CaptureListener) {
  if (chosen === null) return recordDevice(null, listener)
  const findChosen = async () => sourceNumber(await listSources(), chosen)
  const recorded = await findChosen()
  return recordUntilReplaced(recorded === null ? null : chosen, listener, {
    after: /on source #|start/,
    async isDue() {
      const found = await findChosen()
      // Each time that it is plugged in, it gets another number.
      return found !== null && found !== recorded
    },
    reason: 'the chosen microphone is back',
  })
}

const preferredSpeaker = async () => (await pactl('get-default-sink')).trim()

/** Records what the computer plays, also when headphones take the place of the speaker. */
async function recordSpeaker(listener: CaptureListener): Promise<Capture> {
  const speaker = await preferredSpeaker()
  return recordUntilReplaced(`${speaker}.monitor`, listener, {
    after: /on server/,
    isDue: async () => (await preferredSpeaker()) !== speaker,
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
      const [outputs, sources] = await Promise.all([
        pactl('-f', 'json', 'list', 'source-outputs'),
        listSources(),
      ])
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
