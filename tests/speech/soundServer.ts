import { execFile, spawn, type ChildProcess } from 'node:child_process'
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { eventually } from '../support/eventually'

const run = promisify(execFile)

/** How the program calls its recordings there. */
const PROGRAM_IN_SOUND_SERVER = 'Loomwell'

/** A desktop's sound without hardware: a microphone to speak into, and a speaker for the others' voices. */
export interface SoundServer {
  /** Says the text aloud once the program listens; resolves when it is said. */
  speak(into: 'microphone' | 'speaker', text: string): Promise<void>
  playRaw(into: 'microphone' | 'speaker', pcm: Int16Array): Promise<void>
  /** Brings a second microphone; the returned function takes it away. */
  plugIn(name: string): Promise<() => Promise<void>>
  /** Takes the only microphone away; the returned function brings it back. */
  unplugMicrophone(): Promise<() => Promise<void>>
  /** Another program that uses the microphone. */
  listenAs(name: string): () => void
  stop(): void
}

async function list<Item>(what: string): Promise<Item[]> {
  const { stdout } = await run('pactl', ['--format=json', 'list', what])
  return JSON.parse(stdout) as Item[]
}

/** What the program records at one moment: the sound server may have it record another source for a while. */
export async function recordedSources(): Promise<string[]> {
  const [sources, recordings] = await Promise.all([
    list<{ index: number; name: string }>('sources'),
    list<{ source: number; properties: Record<string, string> }>('source-outputs'),
  ])
  const isOwn = (properties: Record<string, string>) =>
    properties['application.name'] === PROGRAM_IN_SOUND_SERVER
  return recordings
    .filter(({ properties }) => isOwn(properties))
    .map(({ source }) => sources.find(({ index }) => index === source)?.name ?? '')
    .sort()
}

/** Whether the program records this source already. */
export const isRecorded = async (name: string): Promise<boolean> =>
  (await recordedSources()).includes(name)

export async function startSoundServer(): Promise<SoundServer> {
  const folder = mkdtempSync(join(tmpdir(), 'sound-'))
  const socket = join(folder, 'native')
  const env = { ...process.env, XDG_RUNTIME_DIR: folder, HOME: folder }
  const modules = [
    // Recordings of a device that goes away move to another one, as on people's desktops.
    'module-rescue-streams',
    `module-native-protocol-unix socket=${socket} auth-anonymous=1`,
    'module-null-sink sink_name=voice sink_properties=device.description=Voice',
    'module-remap-source source_name=mic master=voice.monitor source_properties=device.description=Microphone',
    'module-null-sink sink_name=speaker sink_properties=device.description=Speaker',
  ]
  const options = ['-n', '--daemonize=no', '--exit-idle-time=-1', '--use-pid-file=no']
  const children: ChildProcess[] = [
    spawn('pulseaudio', [...options, ...modules.flatMap((module) => ['-L', module])], {
      env,
      stdio: 'ignore',
    }),
  ]
  const end = () => children.forEach((child) => child.kill('SIGKILL'))
  // Also when the tests end before they stop it.
  process.once('exit', end)
  process.env.PULSE_SERVER = `unix:${socket}`
  await eventually(() => run('pactl', ['get-sink-volume', 'speaker']))
  // A program that runs as somebody else is heard, too.
  chmodSync(folder, 0o755)
  await run('pactl', ['set-default-source', 'mic'])
  await run('pactl', ['set-default-sink', 'speaker'])

  // Nobody hears what arrives here: the sound server need not wake up 50 times a second for it.
  const listen = (device: string, name: string) => {
    const options = ['--raw', '--latency-msec=100', `--device=${device}`, `--client-name=${name}`]
    const child = spawn('parec', options, { stdio: ['ignore', 'ignore', 'ignore'] })
    children.push(child)
    return () => void child.kill()
  }
  // A sink that nobody hears takes seconds to wake up.
  listen('voice.monitor', 'awake')
  let sleepSpeaker = listen('speaker.monitor', 'awake')

  const sinks = { microphone: 'voice', speaker: 'speaker' }
  const sources = { microphone: 'mic', speaker: 'speaker.monitor' }
  async function play(into: keyof typeof sinks, ...options: string[]) {
    await eventually(async () => {
      if (!(await isRecorded(sources[into]))) throw new Error(`Nobody listens to the ${into}.`)
    })
    await run('paplay', [`--device=${sinks[into]}`, ...options])
  }
  let said = 0
  return {
    async playRaw(into, pcm) {
      const file = join(folder, 'raw')
      writeFileSync(file, pcm)
      await play(into, '--raw', '--rate=16000', '--channels=1', '--format=s16le', file)
    },
    async speak(into, text) {
      said += 1
      const file = join(folder, `${said}.wav`)
      await run('flite', ['-voice', into === 'microphone' ? 'rms' : 'awb', '-t', text, '-o', file])
      await play(into, file)
    },
    async plugIn(name) {
      const options = [`source_name=${name}`, 'master=voice.monitor']
      const { stdout } = await run('pactl', ['load-module', 'module-remap-source', ...options])
      return async () => void (await run('pactl', ['unload-module', stdout.trim()]))
    },
    async unplugMicrophone() {
      const modules = await list<{ name: string; argument: string }>('modules')
      const { argument } = modules.find(({ name }) => name === 'module-remap-source') ?? {}
      await run('pactl', ['unload-module', 'module-remap-source'])
      const again = argument?.split(' ') ?? []
      return async () => {
        await run('pactl', ['load-module', 'module-remap-source', ...again])
        // The sound server has moved it to the microphone.
        sleepSpeaker()
        sleepSpeaker = listen('speaker.monitor', 'awake')
      }
    },
    listenAs: (name) => listen('mic', name),
    stop() {
      process.off('exit', end)
      end()
      delete process.env.PULSE_SERVER
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
