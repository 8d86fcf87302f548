import { type ReactNode, useId } from 'react'
import { ComboBox } from '@renderer/kit/controls/ComboBox'
import { SaveButton } from '@renderer/kit/settings/SaveButton'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import type { ModelOption } from '../modelOptions'
import type { ModelDraft } from './useModelDraft'

interface ModelChooserProps {
  label: string
  saveLabel: string
  /** What the saved model does now. */
  help?: ReactNode
  options: readonly ModelOption[]
  draft: ModelDraft
  /** Nobody knows what is saved. */
  isLocked?: boolean
  isSaving: boolean
  onSave(chosen: ModelOption): void
  /** Stands before the button that saves. */
  children?: ReactNode
}

/** One model out of all that can chat. */
export function ModelChooser(props: ModelChooserProps) {
  const { label, saveLabel, help, options, draft, isLocked = false, isSaving } = props
  const { onSave, children } = props
  const { shown, isChanged, choose } = draft
  const id = useId()
  const problem = isLocked
    ? 'The saved model is not known yet'
    : shown
      ? null
      : 'Choose a model first'
  return (
    <>
      <SettingRow label={label} htmlFor={id} help={help} hasField>
        <ComboBox
          stacked
          id={id}
          ariaLabel={label}
          placeholder="Choose a model"
          options={options}
          value={shown?.value ?? ''}
          disabled={isSaving || isLocked || options.length === 0}
          onChange={choose}
        />
      </SettingRow>
      <footer className="settings-actions">
        {children}
        <SaveButton
          isSaving={isSaving}
          isChanged={isChanged || !shown}
          problem={problem}
          onClick={() => shown && onSave(shown)}
        >
          {saveLabel}
        </SaveButton>
      </footer>
    </>
  )
}
