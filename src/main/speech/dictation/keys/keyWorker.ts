import { parentPort, workerData } from 'node:worker_threads'
import { systemClock } from '@shared/time/clock'
import { UiohookKey, uIOhook } from 'uiohook-napi'
import { insertNativeText, macTextBackend } from '../macText'
import type { KeyCommand } from './messages'
import { placeOfLetter, tapKey } from './linuxKeys'
import { serveKeys } from './serveKeys'

if (!parentPort) throw new Error('The keyboard is watched in a thread of its own.')
const port = parentPort
const isLoaded = workerData as Int32Array
Atomics.store(isLoaded, 0, 1)
Atomics.notify(isLoaded, 0)

const isLinux = process.platform === 'linux'

const obey = serveKeys({
  hook: uIOhook,
  keys: UiohookKey,
  commandKey: process.platform === 'darwin' ? UiohookKey.Meta : UiohookKey.Ctrl,
  placeOfLetter: isLinux ? placeOfLetter : () => null,
  tapKey: isLinux ? tapKey : (key, modifiers) => uIOhook.keyTap(key, modifiers),
  clock: systemClock,
  insertText: async (request) => insertNativeText(request, macTextBackend(), systemClock),
  tell: (news) => port.postMessage(news),
  close: () => port.close(),
})
port.on('message', (command: KeyCommand) => void obey(command))
port.postMessage({ type: 'ready' })
