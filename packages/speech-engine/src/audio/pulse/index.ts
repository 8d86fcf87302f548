import { createSerialQueue } from '@shared/async/queue'
import type { AudioSource, Capture, CaptureListener } from '../audioSource'
import { recordDevice } from './capture'
import { pactl, subscribeToServer } from './pactl'
import { readMicrophones, readMicrophoneUsers } from './records'

const listSources = () => pactl('-f', 'json', 'list', 'sources')

/** A headset that was chosen may lie in a drawer today: then the system's own choice has to do. */
async function recordMicrophone(chosen: string | null, listener: CaptureListener) {
  const sources = chosen === null ? '' : await listSources()
  const isThere = readMicrophones(sources, '').some(({ id }) => id === chosen)
  return recordDevice(isThere ? chosen : null, listener)
}

const preferredSpeaker = async () => (await pactl('get-default-sink')).trim()

/** Records what the computer plays. The capture ends when another speaker is used, such as headphones. */
async function recordSpeaker(listener: CaptureListener): Promise<Capture> {
  const speaker = await preferredSpeaker()
  const capture = await recordDevice(`${speaker}.monitor`, listener)
  let isOver = false
  const look = async () => {
    if (isOver || (await preferredSpeaker()) === speaker || isOver) return
    await stop()
    listener.onLost('another speaker is used now')
  }
  const unfollow = subscribeToServer((change) => {
    if (/on server/.test(change)) look().catch(() => undefined)
  })
  async function stop() {
    isOver = true
    unfollow()
    await capture.stop()
  }
  return { stop }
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
