import { type ReactNode, useEffect } from 'react'
import { useStore } from 'zustand'
import { usePlatform } from '@renderer/services/session/platform'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { SettingsNotice } from '@renderer/kit/settings/SettingsNotice'
import { type SpeechSettings } from './createSpeechSettings'
import { DictationHotkey } from './DictationHotkey'
import { MicrophoneChoice } from './MicrophoneChoice'
import './SpeechSettings.css'
import { SpeechModels } from './SpeechModels'
import { useSpeechSettings } from './useSpeechSettings'
import { VoiceModelChoice } from './VoiceModelChoice'

const MODELS = {
  title: 'Transcription Models',
  caption:
    'Private, on-device transcription. Download models here; choose a recording model in Meetings.',
  isFirst: true,
}
const HOTKEY = {
  title: 'Dictation Hotkey',
  caption: 'Hold a shortcut anywhere to dictate into the focused app.',
}

export function SpeechSettingsPanel() {
  const speech = useSpeechSettings()
  const { bridge } = usePlatform()
  return speech && bridge ? (
    <SpeechPanel speech={speech} hotkey={<DictationHotkey bridge={bridge} />} />
  ) : (
    <>
      <SettingsGroup {...MODELS}>
        <p className="settings-empty">
          Dictation runs natively and is only available in the desktop app — open Loomwell as a
          desktop app to download a model.
        </p>
      </SettingsGroup>
      <MicrophoneChoice devices={[]} chosenId={null} onChoose={() => undefined} />
      <SettingsGroup {...HOTKEY}>
        <p className="settings-empty">Dictation is only available in the desktop app.</p>
      </SettingsGroup>
    </>
  )
}

function SpeechPanel({ speech, hotkey }: { speech: SpeechSettings; hotkey: ReactNode }) {
  const state = useStore(speech.store)
  useEffect(() => {
    void speech.loadModels()
    void speech.loadDevices()
  }, [speech])

  return (
    <>
      <SettingsGroup {...MODELS}>
        <SpeechModels speech={speech} state={state} />
      </SettingsGroup>
      <VoiceModelChoice speech={speech} state={state} />
      <MicrophoneChoice
        devices={state.devices}
        chosenId={state.deviceId}
        onChoose={speech.chooseDevice}
      />
      <SettingsGroup {...HOTKEY}>{hotkey}</SettingsGroup>
      <SettingsNotice notice={state.notice} />
    </>
  )
}
