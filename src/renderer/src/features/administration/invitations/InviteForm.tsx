/*
 * Takes email addresses and turns them into invites, sent by email or created as codes. The text
 * and the saving state come from the shared `inviting` store, not from the form, so they do not
 * depend on it staying mounted. Whether emails are sent follows from the delivery setup, which is
 * read only for those who may manage email; they have to wait for it, the others can go ahead at
 * once. After an attempt the parent refreshes its list, and the form closes if the attempt
 * succeeded.
 */
import { type FormEvent, useEffect, useId, useRef } from 'react'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'
import { SaveButton } from '@renderer/kit/settings/SaveButton'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { useResource } from '@renderer/services/reading/useResource'
import { useSettingsNavigation } from '@renderer/services/workspace/useSettingsNavigation'
import { useKnownAccess } from '../knownAccess'
import { useOwnConnection } from '../useClient'
import type { Inviting } from './createInviting'
import { readInviteDelivery } from './inviteDelivery'

interface InviteFormProps {
  inviting: Inviting
  /** Somebody has asked for it. */
  takesFocus: boolean
  /**
   * False while there are no invites: the parent then shows the form anyway, and cancelling would
   * have no visible effect.
   */
  mayCancel: boolean
  onInvited(): void
  onClose(): void
  /** Where the keyboard goes on once the form is closed. */
  findOpener(): HTMLElement | null
}

export function InviteForm({
  inviting,
  takesFocus,
  mayCancel,
  onInvited,
  onClose,
  findOpener,
}: InviteFormProps) {
  const id = useId()
  const field = useRef<HTMLTextAreaElement>(null)
  const { text = '' } = useStore(inviting.store)
  const { isSaving } = useStore(inviting.saving.store)
  const { openAdministration } = useSettingsNavigation()
  const { rights } = useKnownAccess()
  const { transport } = useOwnConnection()
  const mayKnow = rights.isByRole || rights.has('manage_email')
  const {
    data: delivery,
    error,
    refresh,
  } = useResource(mayKnow ? () => readInviteDelivery(transport) : null)
  const isReady = !mayKnow || delivery !== null
  // Takes both the switch and a valid verification. Without a delivery answer this is false, so
  // somebody without the right to know sees the wording for codes.
  const sendsEmail = delivery?.setup?.enabled === true && delivery.setup.status === 'valid'
  // Either the reason why saving is barred or false. Missing text is named first; with text typed
  // and delivery still unknown, the reason is the running check.
  const problem = text.trim()
    ? !isReady && 'Email delivery is still being checked.'
    : 'Enter an email address first.'

  useFocusReturn(findOpener)
  useEffect(() => {
    if (takesFocus) field.current?.focus()
  }, [takesFocus])

  async function submit(event: FormEvent) {
    event.preventDefault()
    if (problem) return
    // The default for `takesKeys` serves those who may not read the delivery; for the others
    // `problem` has already held the submit back until it is there.
    if (await inviting.invite({ sendsEmail, takesKeys: delivery?.takesKeys ?? true })) onClose()
    // Runs after a failure too, because some of several invites may have been created before it.
    onInvited()
  }
  function cancel() {
    // The text has to go as well: the parent keeps the form open as long as the store holds any,
    // so `onClose` alone would not close it.
    inviting.type('')
    onClose()
  }

  return (
    <form
      className="invite-form"
      aria-labelledby={`${id}-title`}
      onSubmit={(event) => void submit(event)}
    >
      <h3 id={`${id}-title`}>Invite people</h3>
      <p id={`${id}-help`}>
        Enter or paste one or more email addresses, separated by spaces or commas.
      </p>
      <textarea
        ref={field}
        className="text-input text-input--area text-input--md"
        aria-label="Invite email addresses"
        aria-describedby={`${id}-help ${id}-manner`}
        rows={2}
        autoComplete="email"
        spellCheck={false}
        placeholder="ann@example.com, ben@example.com"
        readOnly={isSaving}
        value={text}
        onChange={({ target }) => inviting.type(target.value)}
      />
      <footer className="settings-actions">
        <p id={`${id}-manner`}>{mannerOf(isReady, sendsEmail, error)}</p>
        {mayKnow && isReady && !sendsEmail && (
          <Button onClick={() => openAdministration('email')}>Set up email</Button>
        )}
        {error && !isReady && <Button onClick={() => void refresh()}>Retry</Button>}
        {mayCancel && (
          <Button waiting={isSaving} onClick={cancel}>
            Cancel
          </Button>
        )}
        <SaveButton type="submit" isSaving={isSaving} problem={problem}>
          {sendsEmail ? 'Send invites' : 'Create invite codes'}
        </SaveButton>
      </footer>
    </form>
  )
}

/**
 * An error is shown only while the delivery is unknown. If a later read fails with an answer at
 * hand, the text still follows that answer.
 */
function mannerOf(isReady: boolean, sendsEmail: boolean, error: Error | null): string {
  if (!isReady)
    return error
      ? formatLoomwellError(error)
      : 'Checking Hollin compatibility before creating an invite…'
  return sendsEmail
    ? 'The verified Email Provider will send each invite. You can still copy codes from the list.'
    : 'Email delivery is not active. Each invite is created as a code to share manually.'
}
