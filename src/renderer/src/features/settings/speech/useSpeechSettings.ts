import { useMemo } from 'react'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { usePlatform } from '@renderer/services/session/platform'
import { createSpeechSettings, type SpeechSettings } from './createSpeechSettings'

/** Null on a web page, which hears nothing. A download goes on while another section is open. */
export function useSpeechSettings(): SpeechSettings | null {
  const { bridge } = usePlatform()
  const speech = useMemo(() => (bridge ? createSpeechSettings(bridge.speech) : null), [bridge])
  useStarted(speech)
  return speech
}
