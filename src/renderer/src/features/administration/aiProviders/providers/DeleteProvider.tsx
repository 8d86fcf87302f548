/*
 * Deletes a provider after looking up what uses it and asking for confirmation. A press on the
 * button runs check, whose result is kept as the impact; having an impact is what opens the
 * dialog. Confirming runs remove, which deletes, closes the dialog and, if the provider is gone,
 * tells the parent and then takes it out of the shown list.
 */
import { useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { ConfirmDialog } from '@renderer/kit/controls/ConfirmDialog'
import { LOST_CREDENTIAL } from '@renderer/kit/settings/RemovalButton'
import { usePlatform } from '@renderer/services/session/platform'
import type { ManagementProps } from './managementProps'
import { checkDeletion, type DeleteImpact } from './checkDeletion'
import { useListSaving } from '@renderer/services/saving/useListSaving'

interface DeleteProviderProps extends ManagementProps {
  onDeleted(): void
}

/** Asks first, and says what the provider is used for. */
export function DeleteProvider({ settings, provider, onDeleted }: DeleteProviderProps) {
  const { clock } = usePlatform()
  const { client, notices, providers } = settings
  const { configured, id, name } = provider
  const { save, isSaving } = useListSaving(name, providers, notices)
  const [isChecking, setIsChecking] = useState(false)
  // Null means that no dialog is open. An impact with two empty lists still opens it, just without
  // the sentence about listed settings.
  const [impact, setImpact] = useState<DeleteImpact | null>(null)

  async function remove() {
    const isGone = await save(() => client.deleteAiProvider(id), {
      done: `Provider "${name}" removed. Any Chat, Auto approve, or Image Model selection using it was cleared.`,
      // Success is judged by the deployment's own list, read afresh: the deletion has arrived when
      // no provider there has this id.
      hasArrived: async () => !(await client.listAiProviders()).some((each) => each.id === id),
    })
    // The dialog closes after a failure too, so another try starts with a new check of the uses.
    setImpact(null)
    if (!isGone) return
    // The parent hears of it first and can leave the provider's page before the provider
    // disappears from the list that the page is drawn from.
    onDeleted()
    settings.hideProvider(id)
  }
  async function check() {
    setIsChecking(true)
    // The dialog waits for this answer, so that it opens with the uses already known; the button
    // shows loading meanwhile.
    setImpact(await checkDeletion(settings, id, clock))
    setIsChecking(false)
  }

  return (
    <>
      <Button
        variant="ghost"
        loading={isChecking || isSaving}
        title={`Delete ${name} with its stored credential and its models`}
        onClick={() => void check()}
      >
        Delete provider
      </Button>
      {impact && (
        <ConfirmDialog
          danger
          ariaLabel={`Confirm deleting ${name}`}
          title="Delete provider?"
          confirmLabel="Delete provider"
          busy={isSaving}
          details={<Impact {...impact} />}
          onConfirm={() => void remove()}
          onClose={() => setImpact(null)}
        >
          Deleting {name} removes its provider configuration and model catalog.
          {impact.affected.length + impact.unverifiable.length > 0 &&
            ' Any listed selected settings will become unconfigured and need another provider and model configured before use.'}
          {configured && ` ${LOST_CREDENTIAL}`}
        </ConfirmDialog>
      )}
    </>
  )
}

/**
 * Keeps what is known to be affected apart from what could not be looked up, which is marked as an
 * alert. The names and sentences serve as React keys, so they should differ within their list.
 */
const Impact = ({ affected, unverifiable }: DeleteImpact) => (
  <div className="ai-provider-impact">
    {affected.length > 0 && (
      <div>
        <p>Selected settings that will become unconfigured:</p>
        <ul>
          {affected.map((name) => (
            <li key={name}>{name}</li>
          ))}
        </ul>
      </div>
    )}
    {unverifiable.length > 0 && (
      <div role="alert">
        <p>
          Some settings could not be loaded. This provider may also be selected there, and those
          settings could become unconfigured:
        </p>
        <ul>
          {unverifiable.map((sentence) => (
            <li key={sentence}>{sentence}</li>
          ))}
        </ul>
      </div>
    )}
  </div>
)
