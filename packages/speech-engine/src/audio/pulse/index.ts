import { createSerialQueue } from '@shared/async/queue'
import type { AudioSource } from '../audioSource'
import { recordDevice } from './capture'
import { pactl, subscribeToServer } from './pactl'
import { readMicrophones, readMicrophoneUsers } from './records'

const listSources = () => pactl('-f', 'json', 'list', 'sources')

/** The sound of a Linux desktop: PulseAudio, and PipeWire in its name. */
export const pulseSource: AudioSource = {
  async devices() {
    const [sources, preferred] = await Promise.all([listSources(), pactl('get-default-source')])
    return readMicrophones(sources, preferred.trim())
  },

  async capture(source, listener) {
    if (source !== 'system') return recordDevice(source.microphone, listener)
    const speaker = (await pactl('get-default-sink')).trim()
    return recordDevice(`${speaker}.monitor`, listener)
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
