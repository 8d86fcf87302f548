/*
 * Tells whether speech can be used: it needs the bridge, and a chosen model must not turn out to
 * be missing, which is looked up again whenever the model changes.
 */
import { localValues } from '@renderer/kit/lib/storedValues'
import { usePlatform } from '@renderer/services/session/platform'
import {
  hasChosenModel,
  readyDictationModel,
  SPEECH_MODEL_CHANGED,
} from '@renderer/services/speech/speechSettings'
import { useEventCount } from '@renderer/services/reading/useEventCount'
import { useResource } from '@renderer/services/reading/useResource'

/** Whether what people say can be understood here. */
export function useSpeechReady(): boolean {
  const { bridge } = usePlatform()
  const changes = useEventCount(SPEECH_MODEL_CHANGED)
  const isChosen = hasChosenModel(localValues)
  const { data: model } = useResource(
    bridge && isChosen ? () => readyDictationModel(bridge.speech, localValues) : null,
    { revision: changes },
  )
  // Without a chosen model the lookup is skipped and its result doesn't count.
  return bridge !== undefined && (!isChosen || model !== null)
}
