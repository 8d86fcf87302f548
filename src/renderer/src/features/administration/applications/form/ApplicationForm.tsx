/*
 * Edits the name, address, transport, authentication and key of one tool server, new or installed.
 * The entries live in the editor and not in this component: each field sends its change there and
 * gets the new value back through edited. Saving and cancelling go through useAppSaving, which
 * works on the same editor. A null record means a new application, and an existing one changes
 * titles, fixes the app key and brings in the stored credential.
 */
import { isOtherServer } from '@shared/text/webAddress'
import type { FormEvent } from 'react'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { Disclosure } from '@renderer/kit/controls/Disclosure'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'
import { BackButton } from '@renderer/kit/controls/BackButton'
import { FieldRow } from '@renderer/kit/settings/FieldRow'
import { SaveButton } from '@renderer/kit/settings/SaveButton'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { SettingsWarning } from '@renderer/kit/settings/SettingsWarning'
import type { AppBlueprint } from '@renderer/services/loomwell/integrations/integrationRecords'
import type { Applications } from '../applicationsOf'
import { appKeyOf, credentialOf, isComplete } from './appForm'
import { CATALOGUE_KEYS } from './appKeys'
import { AuthenticationFields } from './AuthenticationFields'
import { ChoiceList } from './ChoiceList'
import type { AppEditor, EditedApp } from './createAppEditor'
import { StoredCredential } from './StoredCredential'
import { useAppSaving } from './useAppSaving'

/**
 * The literal types kept by "as const" let the chosen value go straight into editor.change.
 */
const TRANSPORTS = [
  {
    value: 'streamable_http',
    title: 'Streamable HTTP',
    detail: 'Default for modern MCP servers.',
  },
  { value: 'sse', title: 'SSE', detail: 'Endpoints ending in /sse.' },
] as const

interface ApplicationFormProps {
  applications: Applications
  editor: AppEditor
  edited: EditedApp
  /** What leads to the form, drawn anew once it is closed. */
  findOpener(): HTMLElement | null
}

/** Connects a tool server for the whole deployment, or changes one. */
export function ApplicationForm(props: ApplicationFormProps) {
  const { applications, editor, edited, findOpener } = props
  useFocusReturn(findOpener)
  const { record, form } = edited
  const { submit, cancel, isSaving } = useAppSaving(applications, editor)
  const { data: apps } = useStore(applications.apps.store)
  // Keys of the other applications, which appKeyOf is given along with the catalogue's. The
  // record's own key is left out so that it does not collide with itself: with keys 'a' and 'b',
  // editing 'a' gives ['b']. Applications without a key add nothing, and a list not read yet gives
  // [].
  const taken = (apps ?? []).flatMap(({ app_key, id }) =>
    app_key && id !== record?.id ? [app_key] : [],
  )
  const canSave = isComplete(form)
  // True when a credential is stored and the form holds no new one, so that saving leaves the
  // stored one in use. The warning below needs this together with a changed server, since the old
  // credential would then go to a new place.
  const keepsCredential = record?.configured && !credentialOf(form)

  function save(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // An incomplete form is dropped here, whatever submitted it; the save button says what is
    // missing.
    if (canSave) void submit(edited)
  }
  // Runs after the stored credential has been removed, and turns the edit into a new installation
  // with the same entries.
  async function installAgain({ app_key }: AppBlueprint) {
    editor.end(edited)
    // The empty form has to be open before it is filled, or opening it would clear the entries
    // again. They come from form as it was drawn before the old edit ended.
    await editor.open(null)
    // The old key is carried over explicitly; null where there was none lets it be derived from
    // the name.
    editor.change({ ...form, appKey: app_key ?? null })
  }
  // Used by the back button. It closes the editor directly, while Cancel goes through
  // useAppSaving.
  function leave() {
    applications.notices.tell(null)
    editor.close()
  }

  // Fields are read-only while saving, so the entries on screen stay those that were submitted.
  return (
    <form onSubmit={save}>
      <SettingsGroup
        isFirst
        title={record ? 'Edit MCP' : 'Add MCP'}
        caption="Connect a remote MCP server Deployment-wide with one shared credential. Every user gets a personal App Toggle for it once it is installed."
        back={
          <BackButton waiting={isSaving} onClick={leave}>
            Workspace Apps
          </BackButton>
        }
      />
      <SettingsGroup title="Server">
        <FieldRow
          autoFocus
          label="Name"
          help="The name users see in their App Toggles."
          readOnly={isSaving}
          value={form.label}
          onChange={(label) => editor.change({ label })}
        />
        <FieldRow
          label="URL"
          help="The remote MCP endpoint. Must be reachable from the Deployment."
          type="url"
          readOnly={isSaving}
          value={form.url}
          onChange={(url) => editor.change({ url })}
        />
        <SettingRow label="Transport" hasField>
          <ChoiceList
            label="Transport"
            options={TRANSPORTS}
            value={form.transport}
            waiting={isSaving}
            onChange={(transport) => editor.change({ transport })}
          />
        </SettingRow>
        {keepsCredential && isOtherServer(record.url ?? '', form.url) && (
          <SettingsWarning text="The stored credential will be sent to the new URL, unless you enter another one below." />
        )}
      </SettingsGroup>
      <AuthenticationFields
        form={form}
        isStored={record?.configured === true}
        isSaving={isSaving}
        onChange={editor.change}
      >
        {record?.configured && (
          <StoredCredential
            applications={applications}
            app={record}
            isSaving={isSaving}
            onRemoved={() => void installAgain(record)}
          />
        )}
      </AuthenticationFields>
      <div className="app-form-advanced">
        <Disclosure label="Advanced" caret="before">
          <FieldRow
            label="App key"
            help={
              record?.app_key
                ? 'Fixed after install — the shared credential is stored against it.'
                : 'Derived from the name. Change it only if the server expects a specific key.'
            }
            placeholder="Derived from the name"
            spellCheck={false}
            readOnly={isSaving || Boolean(record?.app_key)}
            value={appKeyOf(form, record, [...CATALOGUE_KEYS, ...taken])}
            onChange={(appKey) => editor.change({ appKey })}
          />
        </Disclosure>
      </div>
      <footer className="settings-actions">
        <Button waiting={isSaving} onClick={cancel}>
          Cancel
        </Button>
        <SaveButton
          type="submit"
          isSaving={isSaving}
          problem={!canSave && 'A Workspace App needs a name and a URL.'}
        >
          {record ? 'Save changes' : 'Install Workspace App'}
        </SaveButton>
      </footer>
    </form>
  )
}
