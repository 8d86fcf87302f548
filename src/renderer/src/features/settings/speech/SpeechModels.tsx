import { Trash2 } from 'lucide-react'
import type { SpeechModel } from '@shared/bridge'
import { Button } from '@renderer/kit/controls/Button'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { useSettingsNavigation } from '@renderer/services/workspace/useSettingsNavigation'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import {
  isDownload,
  recordingModel,
  type SpeechSettings,
  type SpeechSettingsState,
  voiceModel,
} from './createSpeechSettings'

interface SpeechModelsProps {
  speech: SpeechSettings
  state: SpeechSettingsState
}

const MEBIBYTE = 1_048_576

export function SpeechModels({ speech, state }: SpeechModelsProps) {
  const { models, isLoading, hasFailed } = state
  if (models.length > 0) {
    return models.map((model) => (
      <SettingRow key={model.id} label={model.label} help={<ModelFacts {...model} />}>
        <ModelActions model={model} speech={speech} state={state} />
      </SettingRow>
    ))
  }
  if (hasFailed) {
    return (
      <p className="settings-empty" role="alert">
        Couldn't reach the speech engine.
        <Button onClick={() => void speech.loadModels()}>Retry</Button>
      </p>
    )
  }
  return (
    <p className={isLoading ? 'settings-empty is-loading' : 'settings-empty'}>
      {isLoading ? 'Loading models…' : 'No transcription models are available.'}
    </p>
  )
}

function ModelFacts(model: SpeechModel) {
  const size = isDownload(model) && `${Math.round(model.totalBytes / MEBIBYTE)} MB`
  return (
    <>
      {[model.sublabel, size].filter(Boolean).join(' · ')}
      {model.state === 'unavailable' && (
        <span className="speech-model-missing">
          {isDownload(model)
            ? 'Requires the native Moonshine runtime.'
            : 'Not installed on this computer.'}
        </span>
      )}
    </>
  )
}

function ModelActions({ model, speech, state }: SpeechModelsProps & { model: SpeechModel }) {
  const { openSettings } = useSettingsNavigation()
  const { id, label, progress } = model

  if (model.state === 'downloading') {
    const percent = Math.round((progress || 0) * 100)
    return (
      <div className="speech-progress">
        <progress
          // Takes the focus from the button that has started the download.
          tabIndex={-1}
          max={100}
          value={percent}
          aria-label={`Downloading ${label}`}
        />
        {percent}%
      </div>
    )
  }
  if (model.state === 'ready') {
    return (
      <>
        {id === voiceModel(state)?.id && <span className="settings-tag">Voice typing</span>}
        {id === recordingModel(state)?.id && (
          <button
            type="button"
            className="settings-tag"
            title="Open Meetings settings"
            onClick={() => openSettings('meetings')}
          >
            Recordings
          </button>
        )}
        {isDownload(model) && (
          <IconButton
            variant="borderless"
            size="sm"
            aria-label={`Delete ${label}`}
            title={`Delete ${label}`}
            onClick={() => void speech.remove(model)}
          >
            <Trash2 />
          </IconButton>
        )}
      </>
    )
  }
  if (model.state === 'unavailable') return null
  const action = model.state === 'corrupt' ? 'Re-download' : 'Download'
  return (
    <Button aria-label={`${action} ${label}`} onClick={() => void speech.download(id)}>
      {action}
    </Button>
  )
}
