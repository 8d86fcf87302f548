/*
 * Lets the user pick which downloaded speech model transcribes meetings. The list and the choice
 * live in the speech store, which is asked to load when the component mounts and again on Retry.
 * Choosing a model runs through the meeting controller's `attempt`, which is given the message for
 * a failure. Loading, nothing downloaded and failed loading are told apart, as each needs a
 * different hint.
 */
import { useEffect, useId } from 'react'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { Select } from '@renderer/kit/controls/Select'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { readyModels, recordingModel, type SpeechSettings } from '../speech/createSpeechSettings'
import type { MeetingSettingsController } from './createMeetingSettings'

/**
 * Only `attempt` is needed from the meeting controller, so the rest of it stays out of reach here.
 */
interface RecordingModelChoiceProps extends Pick<MeetingSettingsController, 'attempt'> {
  speech: SpeechSettings
}

export function RecordingModelChoice({ speech, attempt }: RecordingModelChoiceProps) {
  const id = useId()
  const state = useStore(speech.store)
  // `void` makes the effect return undefined; React would otherwise take the returned promise for
  // a cleanup function.
  useEffect(() => void speech.loadModels(), [speech])

  const ready = readyModels(state)
  // True only while there is nothing to show yet. With two models ready, a reload leaves the list
  // usable. With none, loading shows "Loading models…", and once it ends the control is disabled
  // with a hint to download one.
  const isWaiting = state.isLoading && ready.length === 0
  // The select is not changed directly: its value comes from the speech store, or is empty while
  // no recording model is set, which shows the hidden prompt.
  const choose = (modelId: string) =>
    attempt(() => speech.chooseMeetingModel(modelId), 'Failed to select recording model.')
  return (
    <>
      <SettingRow
        label="Recording model"
        htmlFor={id}
        tag="On-device"
        help={
          ready.length > 0
            ? 'Transcribes meeting audio. Separate from voice typing.'
            : 'Download a transcription model in Dictation to use it here.'
        }
        hasField
      >
        <Select
          id={id}
          value={recordingModel(state)?.id ?? ''}
          disabled={ready.length === 0 && !isWaiting && 'Download a model in Dictation first.'}
          waiting={isWaiting}
          options={[
            {
              value: '',
              label: isWaiting ? 'Loading models…' : 'Choose a downloaded model',
              hidden: true,
            },
            ...ready.map((model) => ({ value: model.id, label: model.label })),
          ]}
          onChange={(modelId) => void choose(modelId)}
        />
      </SettingRow>
      {state.hasFailed && (
        <p className="settings-empty" role="alert">
          Couldn't load transcription models.
          <Button onClick={() => void speech.loadModels()}>Retry</Button>
        </p>
      )}
    </>
  )
}
