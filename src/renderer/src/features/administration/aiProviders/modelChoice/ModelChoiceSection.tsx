/*
 * Edits the list of models from which one is picked per request, along with the switch and the
 * router. The outer component handles loading, failure and servers without the feature; the inner
 * one runs once settings exist. Edits go into a kept draft, which is laid over the saved settings
 * at each render and again over freshly read settings when saving. RouterRows and ModelChoiceRow
 * change the form only through edit.
 */
import { Plus } from 'lucide-react'
import { useEffect, useId, useMemo } from 'react'
import { flushSync } from 'react-dom'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { LoadingRows } from '@renderer/kit/settings/ListRest'
import { SaveButton } from '@renderer/kit/settings/SaveButton'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import type { ModelChoiceSettings } from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import { formatLoomwellError, isNotOffered } from '@renderer/services/loomwell/transport'
import { useKeptValue } from '@renderer/services/drafts/useKeptValue'
import { useListSaving } from '@renderer/services/saving/useListSaving'
import { useOwnConnection } from '../../useClient'
import type { GeneralProps } from '../general/generalProps'
import { canChat } from '../modelOptions'
import {
  type ChoiceDraft,
  type ChoiceForm,
  type ChoiceMeans,
  type ChoiceRow,
  emptyChoice,
  formOf,
  isChoiceDraft,
  isSameChoice,
  MOST_CHOICES,
  problemOf,
  settingsOf,
  withChanges,
  withSwitch,
} from './choiceForm'
import { ModelChoiceRow } from './ModelChoiceRow'
import './ModelChoiceSection.css'
import { RouterRows } from './RouterRows'

/**
 * Serves as the heading, the label of the switch and the subject given to useListSaving.
 */
const TITLE = 'Automatic model selection'

/** The deployment picks the model for each request by itself. Older ones cannot, and show nothing of it. */
export function ModelChoiceSection(props: GeneralProps) {
  const { choice } = props.settings
  const { data: saved, error, refreshing } = useStore(choice.store)
  // Settings that were read once keep the form open even if a later refresh fails, so work in
  // progress is not replaced by an error.
  if (saved) return <ModelChoices {...props} saved={saved} />
  // A server that does not offer this is no failure, so this has to come before the general error
  // case.
  if (isNotOffered(error)) return null
  return (
    <SettingsGroup title={TITLE}>
      {error ? (
        <ReadFailure
          text={formatLoomwellError(error)}
          isRetrying={refreshing}
          onRetry={() => void choice.refresh()}
        />
      ) : (
        <LoadingRows text="Loading model choices…" />
      )}
    </SettingsGroup>
  )
}

interface ModelChoicesProps extends GeneralProps {
  saved: ModelChoiceSettings
}

function ModelChoices({ settings, options, saved }: ModelChoicesProps) {
  const id = useId()
  const { choice, modelChoiceApi, notices } = settings
  const { data: providers } = useStore(settings.providers.store)
  const { save, isSaving } = useListSaving(TITLE, choice, notices)
  // While the draft is still undefined the form shows the saved values and the switch waits, so
  // that an early click cannot replace an earlier draft.
  const [draft, keep] = useChoiceDraft(saved)
  // The draft holds the form it started from beside the edited one, so withChanges can apply it to
  // settings that have changed since.
  const form = draft ? withChanges(draft, formOf(saved)) : formOf(saved)
  const isChanged = !isSameChoice(form, formOf(saved))
  // What the deployment can work with right now, shared by the checks, the router rows and the
  // conversion for saving. A server that does not mention model routing counts as unable to do it.
  const means: ChoiceMeans = useMemo(
    () => ({
      options,
      veskProviders: (providers ?? []).filter(
        (provider) => canChat(provider) && provider.supports_vesk_gate,
      ),
      canRouteByModel: saved.supports_model_router ?? false,
    }),
    [options, providers, saved],
  )
  const problem = problemOf(form, means)
  // Something must be able to route: a Vesk provider, or a usable model where the server allows
  // models as routers. Three options without either kind of routing are not enough. Switching off
  // is not held back by this.
  const canSwitchOn =
    means.veskProviders.length > 0 || (means.canRouteByModel && options.length > 0)

  // Merges a partial change into the whole form. The form already contains the earlier edits, so
  // it is correct to restart the draft from what is saved now.
  function edit(part: Partial<ChoiceForm>) {
    // Takes away the notice of the previous save, which no longer describes the form.
    notices.tell(null)
    keep({ before: formOf(saved), mine: { ...form, ...part } })
  }
  const editRow = (row: ChoiceRow) =>
    edit({ rows: form.rows.map((each) => (each.id === row.id ? row : each)) })
  function addRow() {
    const row = emptyChoice()
    // Renders at once, so that the new field exists when it is looked up on the next line. Without
    // flushSync the lookup could come too early and the focus would not move.
    flushSync(() => edit({ rows: [...form.rows, row] }))
    // Must be built exactly like the fieldId passed to the row.
    document.getElementById(`${id}-${row.id}`)?.focus()
  }
  function removeRow({ id: gone }: ChoiceRow) {
    edit({ rows: form.rows.filter((each) => each.id !== gone) })
    // The pressed button disappears with its row, so keyboard focus moves to the add button and is
    // not lost.
    document.getElementById(`${id}-add`)?.focus()
  }

  // Reads, merges and writes as one save, so a failure in any of the three steps leaves the draft
  // in place.
  async function submit() {
    const write = async () => {
      // Somebody else may have saved since this form was loaded. Reading again lets the draft be
      // applied to the current settings and not to the ones on screen.
      const now = await modelChoiceApi.getSettings()
      const next = draft ? withChanges(draft, formOf(now)) : formOf(now)
      // The answer of the server goes into the store, so the form continues from what was really
      // stored.
      choice.replace(await modelChoiceApi.setSettings(settingsOf(next, now, means)))
    }
    // The draft is given up only after a successful save.
    if (await save(write, { done: 'Model choices saved.' })) keep(null)
  }

  return (
    <SettingsGroup
      title={TITLE}
      actions={
        <SlideToggle
          label={TITLE}
          checked={form.isOn}
          disabled={!form.isOn && !canSwitchOn && 'Add a provider first.'}
          waiting={isSaving || draft === undefined}
          onChange={(isOn) => edit(withSwitch(form, isOn))}
        />
      }
    >
      <RouterRows form={form} means={means} isSaving={isSaving} onChange={edit} />
      {form.isOn && (
        <ol className="model-choices">
          {form.rows.map((row, index) => (
            <ModelChoiceRow
              key={row.id}
              fieldId={`${id}-${row.id}`}
              row={row}
              number={index + 1}
              options={options}
              isSaving={isSaving}
              onChange={editRow}
              onRemove={() => removeRow(row)}
            />
          ))}
        </ol>
      )}
      <footer className="settings-actions">
        {form.isOn && (
          <Button
            id={`${id}-add`}
            variant="ghost"
            title="Add choice"
            disabled={
              options.length === 0
                ? 'Add a provider first.'
                : form.rows.length >= MOST_CHOICES &&
                  `There can be ${MOST_CHOICES} choices at most.`
            }
            waiting={isSaving}
            onClick={addRow}
          >
            <Plus />
            Add choice
          </Button>
        )}
        <SaveButton
          isSaving={isSaving}
          isChanged={isChanged}
          problem={problem}
          onClick={() => void submit()}
        >
          Save choices
        </SaveButton>
      </footer>
    </SettingsGroup>
  )
}

/** Undefined until it is known whether something was typed earlier. */
function useChoiceDraft(saved: ModelChoiceSettings) {
  const connection = useOwnConnection()
  const kept = useKeptValue<ChoiceDraft>(connection, 'model-choices', 'all', isChoiceDraft)
  const [draft, keep] = kept
  // True when laying the draft over the saved settings changes nothing, for example after the
  // switch was turned on and off again.
  const isSaved = draft ? isSameChoice(withChanges(draft, formOf(saved)), formOf(saved)) : false
  // Dropping the draft changes state, so it happens after rendering. With the draft gone isSaved
  // is false again, and the effect does not repeat itself.
  useEffect(() => {
    if (isSaved) keep(null)
    // oxlint-disable-next-line react/exhaustive-deps -- What has been saved by now is no draft any more.
  }, [isSaved])
  return kept
}
