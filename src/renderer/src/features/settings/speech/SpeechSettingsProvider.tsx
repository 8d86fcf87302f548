import { createContext, type PropsWithChildren, useContext, useEffect, useMemo } from 'react'
import { usePlatform } from '@renderer/services/session/platform'
import { createSpeechSettings, type SpeechSettings } from './createSpeechSettings'

const SpeechSettingsContext = createContext<SpeechSettings | null>(null)

/** Null on a web page, which hears nothing. */
export const useSpeechSettings = () => useContext(SpeechSettingsContext)

/** A download goes on while the person looks at another section. */
export function SpeechSettingsProvider({ children }: PropsWithChildren) {
  const { bridge } = usePlatform()
  const speech = useMemo(() => (bridge ? createSpeechSettings(bridge.speech) : null), [bridge])
  useEffect(() => speech?.follow(), [speech])
  return <SpeechSettingsContext value={speech}>{children}</SpeechSettingsContext>
}
