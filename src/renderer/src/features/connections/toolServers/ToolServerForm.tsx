/*
 * Draws the form that adds a tool server or edits one. The values live in the editor: each field
 * sends its own part to editor.change and is drawn again from edited. Saving and cancelling go
 * through useServerSaving, which gets the same editor, and while it saves the fields are read-only
 * and the buttons wait. Going back skips it and closes the editor directly.
 */
import { isOtherServer } from '@shared/text/webAddress'
import type { FormEvent } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { SegmentedControl } from '@renderer/kit/controls/SegmentedControl'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'
import { BackButton } from '@renderer/kit/controls/BackButton'
import { FieldRow } from '@renderer/kit/settings/FieldRow'
import { SaveButton } from '@renderer/kit/settings/SaveButton'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { SettingsWarning } from '@renderer/kit/settings/SettingsWarning'
import type { Connections } from '../connectionsOf'
import type { EditedServer, ServerEditor } from './createServerEditor'
import { SecretRows } from './SecretRows'
import { isStored, TRANSPORTS } from './serverForm'
import { TRANSPORT_NAMES } from './transportNames'
import { useServerSaving } from './useServerSaving'

interface ToolServerFormProps {
  connections: Connections
  editor: ServerEditor
  /**
   * Holds the stored record beside the typed form. The record is null while a server is being
   * added.
   */
  edited: EditedServer
  /** What leads to the form, drawn anew once it is closed. */
  findOpener(): HTMLElement | null
}

export function ToolServerForm(props: ToolServerFormProps) {
  const { connections, editor, edited, findOpener } = props
  useFocusReturn(findOpener)
  // The record decides between the wording for adding and for editing, and is what typed headers
  // and the URL are compared with. The form is what gets saved.
  const { record: server, form } = edited
  const { submit, cancel, isSaving } = useServerSaving(connections, editor)
  // Spaces alone do not count, so a name of "  " leaves the form incomplete. The token variable
  // and both header lists may stay empty.
  const isComplete = Boolean(form.label.trim() && form.url.trim())
  // True when at least one header has an empty value field but a value in the stored record.
  // Typing a new value for that header, or removing its row, takes it out of the count. Together
  // with a URL that leads to another server this brings up the warning below, because the stored
  // value would go along to the new address.
  const keepsValues = form.headers.some((row) => !row.value && isStored(server, row))

  function save(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // A submission can also come from pressing Enter in a field, so completeness is checked here
    // and not just shown on the button.
    if (isComplete) void submit(edited)
  }
  // Clears the notice first, so that nothing said about this form is left standing after it has
  // closed. Cancel takes another way, through useServerSaving.
  function leave() {
    connections.notices.tell(null)
    editor.close()
  }

  // Both header lists use the same component, but only the first gets secret. The second therefore
  // shows its values as they are typed and never says that one is stored. Its rows go to
  // headerEnv, so the two lists do not mix.
  return (
    <form className="tool-server-form" onSubmit={save}>
      <SettingsGroup
        isFirst
        title={server ? 'Edit MCP server' : 'Connect to a custom MCP'}
        caption="Add the server details and optional secrets for your agent runs."
        back={
          <BackButton waiting={isSaving} onClick={leave}>
            Back
          </BackButton>
        }
      >
        <FieldRow
          autoFocus
          required
          label="Name"
          maxLength={255}
          placeholder="MCP server name"
          readOnly={isSaving}
          value={form.label}
          onChange={(label) => editor.change({ label })}
        />
        <SettingRow label="Transport" hasField>
          <SegmentedControl
            ariaLabel="Transport"
            appearance="joined"
            value={form.transport}
            options={TRANSPORTS.map((value) => ({
              value,
              label: TRANSPORT_NAMES[value],
              waiting: isSaving,
            }))}
            onChange={(transport) => editor.change({ transport })}
          />
        </SettingRow>
        <FieldRow
          required
          label="URL"
          type="url"
          maxLength={2048}
          placeholder="https://tools.example.com/mcp"
          readOnly={isSaving}
          value={form.url}
          onChange={(url) => editor.change({ url })}
        />
        <FieldRow
          label="Bearer token env var"
          maxLength={255}
          placeholder="MCP_BEARER_TOKEN"
          spellCheck={false}
          readOnly={isSaving}
          value={form.bearerTokenEnvVar}
          onChange={(bearerTokenEnvVar) => editor.change({ bearerTokenEnvVar })}
        />
        {keepsValues && isOtherServer(server?.url ?? '', form.url) && (
          <SettingsWarning text="The stored header values will be sent to the new URL. Remove the headers to keep them from it." />
        )}
      </SettingsGroup>
      <SecretRows
        title="Headers"
        noun="header"
        addLabel="Add header"
        rows={form.headers}
        secret={{ isStored: (row) => isStored(server, row) }}
        isSaving={isSaving}
        onChange={(headers) => editor.change({ headers })}
      />
      <SecretRows
        title="Headers from environment variables"
        noun="header environment variable"
        addLabel="Add variable"
        rows={form.headerEnv}
        isSaving={isSaving}
        onChange={(headerEnv) => editor.change({ headerEnv })}
      />
      <footer className="settings-actions">
        <Button waiting={isSaving} onClick={cancel}>
          Cancel
        </Button>
        <SaveButton
          type="submit"
          isSaving={isSaving}
          problem={!isComplete && 'A server needs a name and a URL.'}
        >
          {server ? 'Save changes' : 'Save'}
        </SaveButton>
      </footer>
    </form>
  )
}
