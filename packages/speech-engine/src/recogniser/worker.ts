import { createSerialQueue } from '@shared/async/queue'
import { parseJson } from '@shared/json/records'
import { messageOf } from '../protocol/speechError'
import type { ModelFiles } from './recogniser'
import { loadSherpa } from './sherpa'
import { loadSphinx } from './sphinx'
import type { FromWorker, ToWorker } from './workerMessages'

/** Runs in a process of its own: a model that crashes takes nothing else along. */
async function work(files: ModelFiles) {
  const inOrder = createSerialQueue()
  const say = (message: FromWorker) => void process.send?.(message)
  const loading = (files.kind === 'sphinx' ? loadSphinx : loadSherpa)(files)
  loading.then(
    () => say({ event: 'loaded' }),
    (error: unknown) => say({ event: 'failed', message: messageOf(error) }),
  )

  async function carryOut(message: ToWorker) {
    const model = await loading
    if (message.action === 'feed') return model.feed(message.pcm)
    if (message.action === 'cancel') return model.cancel()
    const { call, action } = message
    try {
      say({ event: 'answer', call, text: await model[action]() })
    } catch (error) {
      say({ event: 'refusal', call, message: messageOf(error) })
    }
  }

  process.on('message', (message: ToWorker) => {
    inOrder(() => carryOut(message)).catch((error: unknown) => console.error(error))
  })
  process.on('disconnect', () => process.exit())
  // A person who ends the program from the keyboard ends the engine first, which may still need the model.
  process.on('SIGINT', () => {})
}

void work(parseJson(process.argv[2] ?? '') as ModelFiles)
