import { localValues } from '@renderer/kit/lib/storedValues'
import { usePlatform } from '@renderer/services/session/platform'
import { readyDictationModel, SPEECH_MODEL_CHANGED } from '@renderer/services/speech/speechSettings'
import { useEventCount } from '@renderer/services/useEventCount'
import { useResource } from '@renderer/services/useResource'

/** Whether what people say can be understood here. */
export function useSpeechReady(): boolean {
  const { bridge } = usePlatform()
  const { data: model } = useResource(
    bridge ? () => readyDictationModel(bridge.speech, localValues) : null,
    { revision: useEventCount(SPEECH_MODEL_CHANGED) },
  )
  return model !== null
}
