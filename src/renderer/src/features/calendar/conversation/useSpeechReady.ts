import { useEffect, useState } from 'react'
import { localValues } from '@renderer/kit/lib/storedValues'
import { usePlatform } from '@renderer/services/session/platform'
import { readyDictationModel, SPEECH_MODEL_CHANGED } from '@renderer/services/speech/speechSettings'
import { useEventCount } from '@renderer/services/useEventCount'

/** Whether what people say can be understood here. */
export function useSpeechReady(): boolean {
  const { bridge } = usePlatform()
  const [isReady, setIsReady] = useState(false)
  const changes = useEventCount(SPEECH_MODEL_CHANGED)
  useEffect(() => {
    let isCurrent = true
    const model = bridge ? readyDictationModel(bridge.speech, localValues) : Promise.resolve(null)
    model
      .catch(() => null)
      .then((ready) => {
        if (isCurrent) setIsReady(ready !== null)
      })
    return () => {
      isCurrent = false
    }
  }, [bridge, changes])
  return isReady
}
