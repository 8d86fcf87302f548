import type { AudioChannel, LoomwellBridge, RecordingServerInfo } from '@shared/bridge'

type AudioBridge = Pick<LoomwellBridge['meetings'], 'getAudioServer'>

const servers = new WeakMap<AudioBridge, Promise<RecordingServerInfo>>()

/** The next player asks anew: a server that failed has come back at another address. */
export const forgetAudioServer = (meetings: AudioBridge) => void servers.delete(meetings)

/** The server stays the same as long as it works. One that did not answer is asked again. */
function audioServer(meetings: AudioBridge): Promise<RecordingServerInfo> {
  const known = servers.get(meetings)
  if (known) return known
  const asked = meetings.getAudioServer()
  servers.set(meetings, asked)
  asked.catch(() => servers.delete(meetings))
  return asked
}

export async function recordingAudioUrl(
  meetings: AudioBridge,
  recordingId: string,
  channel: AudioChannel,
): Promise<string> {
  const { port, token } = await audioServer(meetings)
  const path = [recordingId, channel].map(encodeURIComponent).join('/')
  return `http://127.0.0.1:${port}/recordings/${path}?token=${token}`
}
