import type { AudioSource } from './audio'
import type { Emit } from './protocol/serve'

/** Tells when another program begins to use the microphone, which may be a meeting, and when it ends. */
export function createMeetingSignals(audio: AudioSource, emit: Emit) {
  let apps: readonly string[] = []
  let stop: (() => void) | null = null

  function hear(now: readonly string[]) {
    const before = apps
    apps = now
    for (const app of now) {
      if (!before.includes(app)) emit('meeting-signal', { kind: 'mic-active', app })
    }
    // A meeting goes on while anybody still listens.
    const last = before.at(-1)
    if (now.length === 0 && last) emit('meeting-signal', { kind: 'mic-inactive', app: last })
  }

  return {
    isOn: () => stop !== null,
    set(isOn: boolean) {
      if (isOn === (stop !== null)) return
      stop?.()
      apps = []
      stop = isOn ? audio.watchUse(hear) : null
    },
  }
}
