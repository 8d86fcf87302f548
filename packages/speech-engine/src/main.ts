/*
 * Wires the parts of the engine together and serves requests that arrive on standard input,
 * writing through standard output. Models are shared: recordings take utterances for meetings and
 * the short capture takes them for dictation, both from the same loaded models. Handlers mostly
 * pass a request on to one part, while the chosen input device is kept here. When serving is over,
 * or the process is told to stop, everything closes in a fixed order before the process exits.
 */
import { parseArgs } from 'node:util'
import { systemClock as clock } from '@shared/time/clock'
import { audioSource as audio } from './audio'
import { loadVoiceDetectors } from './audio/voiceDetector'
import { createShortCapture } from './capture/shortCapture'
import { createMeetingSignals } from './meetingSignals'
import { createLoadedModels, createModels } from './models'
import { createMessages, serve } from './protocol/serve'
import { createRecordings } from './recordings'

/** The speech engine: it hears, writes down, and answers the program that started it. */
async function run() {
  const { values } = parseArgs({ options: { 'model-dir': { type: 'string' } } })
  const modelDirectory = values['model-dir']
  if (!modelDirectory) throw new Error('Usage: transcription-core --model-dir <directory>')

  const { write, emit } = createMessages(process.stdout)
  const createDetector = await loadVoiceDetectors()
  const models = createModels(modelDirectory, emit, clock)
  const loaded = createLoadedModels(models, clock)
  const signals = createMeetingSignals(audio, emit)
  // Recordings and the short capture are created before a device is chosen, so they get a function
  // that reads this variable. Handing over the value itself would leave them with null for good.
  let inputDevice: string | null = null
  const microphone = () => inputDevice

  const recordings = createRecordings({
    audio,
    clock,
    emit,
    microphone,
    createDetector,
    begin: () => loaded.utterance('meeting'),
    preload: () => loaded.load('meeting'),
  })
  const capture = createShortCapture({
    audio,
    clock,
    emit,
    microphone,
    // Finds a model and creates its recogniser but does not load it, so this rejects when there is
    // no model without waiting for a load.
    ensureModel: () => loaded.ensure('dictation'),
    begin: () => loaded.utterance('dictation'),
    createDetector: () => createDetector('gentle'),
    isMeasured: () => recordings.liveId() !== null,
  })

  // SIGTERM, a broken output and the end of serving can come close together. They share this
  // promise, so finish runs once and later callers wait for the same ending.
  let ending: Promise<void> | null = null
  /** Nobody listens any more: the microphone goes off, and what was recorded is kept. */
  const end = () => (ending ??= finish())
  async function finish() {
    signals.set(false)
    // Settled rather than all, so that a failure in one does not cut the other short or skip the
    // exit. The models close afterwards, because both parts take their utterances from them.
    await Promise.allSettled([capture.cancel({}), recordings.close()])
    loaded.close()
    process.exit()
  }
  process.on('SIGTERM', end)
  // The keyboard's signal reaches the program, too, which then ends this one in its own time.
  process.on('SIGINT', () => {})
  // Without a listener an error on this stream would be thrown and end the process before the
  // recordings are closed.
  process.stdout.on('error', end)

  await serve(process.stdin, write, {
    ...recordings.handlers,

    'list-input-devices': async () => ({ devices: await audio.devices() }),
    'list-models': async () => ({ models: await models.list() }),
    'download-model': ({ modelId, door }) => models.download(modelId, door).then(() => null),
    'delete-model': ({ modelId }) => models.remove(modelId).then(() => null),

    'set-selected-model'({ modelId }) {
      loaded.choose('dictation', modelId)
      return null
    },
    'set-meeting-model'({ modelId }) {
      loaded.choose('meeting', modelId)
      return null
    },
    'set-input-device'({ deviceId }) {
      inputDevice = deviceId
      return null
    },
    'set-meeting-detection'({ enabled }) {
      signals.set(enabled)
      return null
    },
    'get-state': () => ({
      status: capture.status(),
      selectedModel: loaded.chosen('dictation'),
      meetingModel: loaded.chosen('meeting'),
      inputDevice,
      meetingDetection: signals.isOn(),
      recordingId: recordings.liveId(),
    }),
    preload: () => loaded.load('dictation').then(() => null),
    'preload-meeting': () => loaded.load('meeting').then(() => null),

    'start-recording': capture.start,
    'stop-recording': capture.stop,
    cancel: capture.cancel,
    'set-audio-metering'({ enabled }) {
      capture.setMetering(enabled)
      return null
    },

    // Nobody is asked here before a program may listen to what the computer plays.
    'prime-system-audio-permission': () => ({ status: 'granted' }),
  })
  await end()
}

void run()
