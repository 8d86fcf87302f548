import { useId } from 'react'
import { Select } from '@renderer/kit/controls/Select'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import {
  readyModels,
  type SpeechSettings,
  type SpeechSettingsState,
  voiceModel,
} from './createSpeechSettings'

interface VoiceModelChoiceProps {
  speech: SpeechSettings
  state: SpeechSettingsState
}

export function VoiceModelChoice({ speech, state }: VoiceModelChoiceProps) {
  const id = useId()
  const ready = readyModels(state)
  if (ready.length === 0) return null
  return (
    <SettingsGroup title="Dictation">
      <SettingRow
        label="Voice typing model"
        htmlFor={id}
        tag="On-device"
        help="For the dictation shortcut and Chat microphone."
        hasField
      >
        <Select
          id={id}
          value={voiceModel(state)?.id ?? ''}
          options={ready.map((model) => ({ value: model.id, label: model.label }))}
          onChange={(modelId) => void speech.chooseVoiceModel(modelId)}
        />
      </SettingRow>
    </SettingsGroup>
  )
}
