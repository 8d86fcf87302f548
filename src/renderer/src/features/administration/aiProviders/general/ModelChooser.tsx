/*
 * Renders the model field and save button that several sections share. It keeps no choice of its
 * own: the caller owns the draft, picking a model calls draft.choose, and the button hands the
 * shown option to onSave. It also works out why the field or the button cannot be used.
 */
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
  help?: string | false
  options: readonly ModelOption[]
  draft: ModelDraft
  /** Nobody knows what is saved. */
  isLocked?: boolean
  isSaving: boolean
  /**
   * Called only with an option that is in the current list, never with a bare key.
   */
  onSave(chosen: ModelOption): void
  /** Stands before the button that saves. */
  children?: ReactNode
}

const NO_MODELS = 'Add an active, configured chat provider with catalogued models first.'

/** One model out of all that can chat. */
export function ModelChooser(props: ModelChooserProps) {
  const { label, saveLabel, help, options, draft, isLocked = false, isSaving } = props
  const { onSave, children } = props
  const { shown, isChanged, choose } = draft
  const id = useId()
  // A locked chooser does not claim that providers are missing, since the unknown saved model is
  // the reason to show.
  const hasNone = !isLocked && options.length === 0
  const missing = hasNone ? 'Add a provider first.' : 'Choose a model first.'
  // The lock outranks a shown model. With options present but none chosen, only the button gets
  // this text, and the field stays open so that one can be picked.
  const problem = isLocked ? 'The saved model is not known yet.' : shown ? null : missing
  return (
    <>
      <SettingRow
        label={label}
        htmlFor={id}
        help={[help, hasNone && NO_MODELS].filter(Boolean).join(' ')}
        hasField
      >
        <ComboBox
          stacked
          id={id}
          ariaLabel={label}
          placeholder="Choose a model"
          options={options}
          value={shown?.value ?? ''}
          disabled={(isLocked || hasNone) && problem}
          waiting={isSaving}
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
