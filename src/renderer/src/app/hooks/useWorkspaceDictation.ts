import type { LoomwellBridge } from '@shared/bridge'
import { useEffect } from 'react'
import { localValues } from '@renderer/kit/lib/storedValues'
import {
  DICTATION_CHANGED,
  pushSpeechSettings,
  saveDictationEnabled,
} from '@renderer/services/speech/speechSettings'

/** Keeps the main process and this person's settings of dictation alike. */
export function useWorkspaceDictation(bridge: LoomwellBridge | undefined, isMainWindow: boolean) {
  useEffect(() => {
    if (bridge && isMainWindow) void pushSpeechSettings(bridge.speech, localValues)
  }, [bridge, isMainWindow])

  useEffect(
    () =>
      bridge?.on('speech:dictation-enabled', (isOn) => {
        saveDictationEnabled(localValues, isOn)
        // Open settings read it again.
        window.dispatchEvent(new Event(DICTATION_CHANGED))
      }),
    [bridge],
  )
}
