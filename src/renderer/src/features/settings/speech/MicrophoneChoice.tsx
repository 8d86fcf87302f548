import { useId } from 'react'
import type { SpeechInputDevice } from '@shared/bridge'
import { Select } from '@renderer/kit/controls/Select'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'

interface MicrophoneChoiceProps {
  devices: readonly SpeechInputDevice[]
  /** Null: whatever the system uses. */
  chosenId: string | null
  onChoose(deviceId: string | null): void
}

export function MicrophoneChoice({ devices, chosenId, onChoose }: MicrophoneChoiceProps) {
  const id = useId()
  const usual = devices.find(({ isDefault }) => isDefault)
  const others = devices.filter((device) => device !== usual)
  return (
    <SettingsGroup title="Microphone" caption="Choose which microphone to use for dictation.">
      <SettingRow label="Input Device" htmlFor={id} hasField>
        <Select
          id={id}
          // The system's microphone has no entry of its own, also when it was chosen by name.
          value={others.some((device) => device.id === chosenId) ? (chosenId ?? '') : ''}
          options={[
            { value: '', label: usual ? `System Default (${usual.label})` : 'System Default' },
            ...others.map((device) => ({ value: device.id, label: device.label })),
          ]}
          onChange={(deviceId) => onChoose(deviceId || null)}
        />
      </SettingRow>
    </SettingsGroup>
  )
}
