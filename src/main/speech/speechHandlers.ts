import type { BridgeHandlers, ChannelsOf } from '../ipc/bridgeHandlers'
import type { ComposerSpeech } from './composerSpeech'
import { isSpeechId, type ConversationSpeech } from './conversation'
import { openDoor } from './door'
import type { SpeechEngine } from './engine'

type DictationChannel =
  | 'speech:setHotkeyConfig'
  | 'speech:setDictationEnabled'
  | 'speech:checkInputPermissions'

export interface SpeechHandlerDeps {
  engine: SpeechEngine
  composer: ComposerSpeech
  conversation: ConversationSpeech
}

/** What pages ask of the microphone and the speech models. */
export function createSpeechHandlers({
  engine,
  composer,
  conversation,
}: SpeechHandlerDeps): BridgeHandlers<Exclude<ChannelsOf<'speech'>, DictationChannel>> {
  const { sendRequest } = engine
  let door: Promise<string> | undefined
  return {
    'speech:conversation-register': conversation.registerConversationSpeech,
    async 'speech:conversation-action'({ window, isTopFrame }, action, sessionId) {
      const target = conversation.focusedConversationTarget()
      if (!target || target.window !== window || !isTopFrame) {
        throw new Error('Calendar microphone is not active.')
      }
      if (action === 'start' && isSpeechId(sessionId)) {
        return conversation.startConversationSpeech(target, sessionId)
      }
      if (isSpeechId(sessionId) && sessionId === target.sessionId) {
        if (action === 'stop') return conversation.stopConversationSpeech(target)
        if (action === 'cancel') return conversation.invalidateConversationSpeech()
      }
      throw new Error('This recording is no longer active.')
    },

    'speech:startRecording': ({ window }) => composer.startRecording(window),
    'speech:stopRecording': ({ window }) => composer.stopRecording(window),
    'speech:cancel': ({ window }) => composer.cancel(window),

    'speech:listInputDevices': () => sendRequest('list-input-devices'),
    'speech:listModels': () => sendRequest('list-models'),
    'speech:downloadModel': async (_, modelId) =>
      sendRequest('download-model', { modelId: idOf(modelId), door: await (door ??= openDoor()) }),
    'speech:deleteModel': (_, modelId) => sendRequest('delete-model', { modelId: idOf(modelId) }),
    'speech:setSelectedModel': (_, modelId) =>
      sendRequest('set-selected-model', { modelId: idOf(modelId) }),
    'speech:setMeetingModel': (_, modelId) =>
      sendRequest('set-meeting-model', { modelId: idOf(modelId) }),
    'speech:setInputDevice': (_, deviceId) =>
      sendRequest('set-input-device', { deviceId: deviceId === null ? null : idOf(deviceId) }),
    'speech:getState': () => sendRequest('get-state'),
    'speech:preload': () => sendRequest('preload'),
  }
}

function idOf(value: unknown): string {
  if (typeof value !== 'string') throw new Error('Nothing was chosen.')
  return value
}
