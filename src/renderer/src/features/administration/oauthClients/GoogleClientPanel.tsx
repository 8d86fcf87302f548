/*
 * Shows the stored Google client either as a read-only summary or as a form, with a sign-in switch
 * above and a dialog for clearing it. One resource holds the setup, and the switch, form and
 * dialog each write their result back into it, so a change made in one shows in the others. They
 * also share a single notice. The panel owns the typed client ID and the editing flag, which
 * together with the stored setup decide between summary and form. One ref follows whichever
 * control is on screen, so that focus has somewhere to go after a swap.
 */
import { type Ref, useRef, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { ConfirmDialog } from '@renderer/kit/controls/ConfirmDialog'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { SavedToggle } from '@renderer/kit/settings/SavedToggle'
import { RefreshButton } from '@renderer/kit/settings/RefreshButton'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { type Notice, SettingsNotice } from '@renderer/kit/settings/SettingsNotice'
import { createOAuthSetupClient } from '@renderer/services/loomwell/oauthSetup/oauthSetupClient'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { useListSaving } from '@renderer/services/saving/useListSaving'
import { useResource } from '@renderer/services/reading/useResource'
import { typedFields } from '../typedFields'
import { useClient } from '../useClient'
import { BackToApps } from './BackToApps'
import type { GoogleClientProps } from './clientProps'
import { GoogleCallbackRow } from './GoogleCallbackRow'
import { GoogleClientForm, type GoogleFields } from './GoogleClientForm'
import { SourceBadge } from './SourceBadge'

/**
 * Created once at module level, because a hook made during rendering would be a different function
 * each time.
 */
const useTypedFields = typedFields<GoogleFields>()

/** The one client with which the deployment introduces itself to Google. */
export function GoogleClientPanel() {
  const api = useClient(createOAuthSetupClient)
  const stored = useResource(() => api.getGoogleOAuthSetup(), { remembered: 'google client' })
  const [notice, tell] = useState<Notice | null>(null)
  const [isEditing, setIsEditing] = useState(false)
  const [isClearing, setIsClearing] = useState(false)
  /** Where the keyboard goes on when a form or a summary has gone. */
  const control = useRef<HTMLElement>(null)
  // Reads the ref when called, so a caller that kept this function still gets the control mounted
  // at that moment.
  const findControl = () => control.current
  // Serves as the ref of both the form's first field and the summary's Edit button; only one of
  // them is mounted at a time. The void keeps the assigned element from being returned to React.
  const setControl = (element: HTMLElement | null) => void (control.current = element)
  const setup = stored.data
  const [typed, setTyped] = useTypedFields()
  // A typed ID keeps the form open even when isEditing is false, so a draft is not hidden behind
  // the summary. The test is for undefined, so a field emptied to "" still counts as typed.
  // Without a configured client there is nothing to summarise and the form shows regardless.
  const isForm = isEditing || !setup?.configured || typed.clientId !== undefined

  // Both steps are needed: a remaining typed ID or a remaining editing flag would each hold the
  // form open.
  function closeForm() {
    setTyped({})
    setIsEditing(false)
  }

  // Drops the old notice and the draft before reading again, so what appears afterwards is the
  // stored setup and not typed text laid over it. If no client is configured, the form stays on
  // screen, with its client ID back to the stored one.
  function refresh() {
    tell(null)
    closeForm()
    void stored.refresh()
  }

  return (
    <>
      <SettingsGroup
        isFirst
        back={<BackToApps />}
        title="Google OAuth"
        caption="Configure the one Google OAuth client this Deployment uses for sign-in, mail sync, and calendar sync. Login and connected Google access share the same Hollin callback."
        actions={
          <RefreshButton
            label="Refresh Google OAuth setup"
            isRefreshing={stored.refreshing && setup !== null}
            onRefresh={refresh}
          />
        }
      >
        {setup && <SignInRow setup={setup} stored={stored} tell={tell} />}
        <ListRest
          isLoading={stored.loading}
          isAnswered={setup !== null}
          hasItems={setup !== null}
          error={stored.error && formatLoomwellError(stored.error)}
          texts={{ loading: 'Loading Google OAuth setup…', empty: '' }}
          onRetry={() => void stored.refresh()}
        />
      </SettingsGroup>
      {setup && isForm && (
        <GoogleClientForm
          setup={setup}
          stored={stored}
          tell={tell}
          typed={typed}
          setTyped={setTyped}
          autoFocus={isEditing}
          firstField={setControl}
          findOpener={findControl}
          onSaved={closeForm}
          onClear={() => setIsClearing(true)}
        />
      )}
      {setup && !isForm && (
        <Summary
          setup={setup}
          editButton={setControl}
          onEdit={() => setIsEditing(true)}
          onClear={() => setIsClearing(true)}
        />
      )}
      {setup && isClearing && (
        <ClearDialog
          setup={setup}
          stored={stored}
          tell={tell}
          findControl={findControl}
          onCleared={() => setIsEditing(false)}
          onClose={() => setIsClearing(false)}
        />
      )}
      <SettingsNotice notice={notice} />
    </>
  )
}

/** Takes effect at once, whatever is typed below. */
function SignInRow({ setup, stored, tell }: GoogleClientProps) {
  const api = useClient(createOAuthSetupClient)
  const { save, isSaving } = useListSaving('Google OAuth', stored, { tell })

  // Reads the setup first and sends its current client ID back with the new switch position. An ID
  // half typed in the form is therefore not saved by the switch, and an ID stored by somebody else
  // since the page loaded is not overwritten with the older one.
  const allow = (enabled: boolean) =>
    save(
      async () => {
        const now = await api.getGoogleOAuthSetup()
        const change = { client_id: now.client_id ?? '', enabled }
        stored.replace(await api.saveGoogleOAuthSetup(change, now))
      },
      { done: enabled ? 'Google sign-in enabled.' : 'Google sign-in disabled.' },
    )
  return (
    <SettingRow
      label="Allow Google sign-in"
      help="Existing users can sign in with Google when credentials are configured."
    >
      {isSaving && <span className="settings-row-note">Saving…</span>}
      <SavedToggle
        label="Allow Google sign-in"
        checked={setup.enabled ?? false}
        disabled={!setup.configured && 'Save a Google client first.'}
        onSave={allow}
      />
    </SettingRow>
  )
}

interface SummaryProps extends Pick<GoogleClientProps, 'setup'> {
  /**
   * Receives the panel's setControl, which makes Edit the place for focus once the form has
   * closed.
   */
  editButton: Ref<HTMLButtonElement>
  onEdit(): void
  onClear(): void
}

/**
 * Rendered only for a configured client with no edit under way, which is why the secret row can
 * state "Configured" without looking at the setup.
 */
function Summary({ setup, editButton, onEdit, onClear }: SummaryProps) {
  return (
    <SettingsGroup title="Google OAuth client" status={<SourceBadge {...setup} />}>
      <SettingRow label="Client ID">
        <code>{setup.client_id}</code>
      </SettingRow>
      <SettingRow label="Client secret">Configured</SettingRow>
      <GoogleCallbackRow setup={setup} />
      <footer className="settings-actions">
        <Button variant="ghost" onClick={onClear}>
          Clear
        </Button>
        <Button ref={editButton} onClick={onEdit}>
          Edit
        </Button>
      </footer>
    </SettingsGroup>
  )
}

interface ClearDialogProps extends GoogleClientProps {
  findControl(): HTMLElement | null
  onCleared(): void
  onClose(): void
}

function ClearDialog(props: ClearDialogProps) {
  const { setup, stored, tell, findControl, onCleared, onClose } = props
  // Stays null unless clearing succeeds. After a cancel or a failure the button that opened the
  // dialog is still there, so no other target is named.
  const returnFocus = useRef<HTMLElement>(null)
  const api = useClient(createOAuthSetupClient)
  const { save, isSaving } = useListSaving('Google OAuth', stored, { tell })

  async function clear() {
    // The order matters: the local setup is replaced only once the deployment has cleared its own,
    // so a failed call leaves the page as it was.
    const write = async () => {
      await api.clearGoogleOAuthSetup()
      // Shows the empty state at once, without waiting for another read. The callback address is
      // carried over because the form that now appears still displays it.
      stored.replace({ configured: false, source: 'unset', callback_uri: setup.callback_uri })
      // Not awaited, so the clearing counts as done even if this later read is slow or fails.
      void stored.refresh()
      // With the editing flag off, the form is open only because no client is configured, and it
      // does not ask for autofocus while the dialog is still closing.
      onCleared()
    }
    // The focus target is looked up after this await and before onClose, since by then the form's
    // first field can have taken the place of the Edit button.
    const isCleared = await save(write, { done: 'Google OAuth credentials cleared.' })
    // The button that led here is gone.
    if (isCleared) returnFocus.current = findControl()
    // Runs after a failure too, so the dialog does not stay in front of the panel's notice.
    onClose()
  }
  return (
    <ConfirmDialog
      title="Clear Google OAuth credentials"
      closeLabel="Cancel"
      confirmLabel="Clear credentials"
      danger
      busy={isSaving}
      returnFocusRef={returnFocus}
      onConfirm={() => void clear()}
      onClose={onClose}
    >
      This disables Google sign-in and connected Google access until new credentials are saved.
    </ConfirmDialog>
  )
}
