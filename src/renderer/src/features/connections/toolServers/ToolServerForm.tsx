import { type FormEvent, useId } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { SegmentedControl } from '@renderer/kit/controls/SegmentedControl'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import type { Connections } from '../connectionsOf'
import type { EditedServer, ServerEditor } from './createServerEditor'
import { SecretRows } from './SecretRows'
import { isStored } from './serverForm'
import { TRANSPORT_NAMES } from './transportNames'
import { useServerSaving } from './useServerSaving'

interface ToolServerFormProps {
  connections: Connections
  editor: ServerEditor
  edited: EditedServer
}

export function ToolServerForm({ connections, editor, edited }: ToolServerFormProps) {
  const id = useId()
  const { record: server, form } = edited
  const { submit, isSaving } = useServerSaving(connections, editor)
  const isIncomplete = !form.label.trim() || !form.url.trim()
  const field = (name: string) => ({
    id: `${id}-${name}`,
    className: 'text-input text-input--md',
    autoComplete: 'off',
  })

  function save(event: FormEvent) {
    event.preventDefault()
    void submit(edited)
  }
  function leave(how: 'close' | 'end') {
    connections.notices.tell(null)
    editor[how]()
  }

  return (
    <form className="tool-server-form" onSubmit={save}>
      <SettingsGroup
        isFirst
        title={server ? 'Edit MCP server' : 'Connect to a custom MCP'}
        caption="Add the server details and optional secrets for your agent runs."
        back={
          <Button variant="link" disabled={isSaving} onClick={() => leave('close')}>
            ← Back
          </Button>
        }
      >
        <SettingRow label="Name" htmlFor={`${id}-label`} hasField>
          <input
            {...field('label')}
            autoFocus
            required
            maxLength={255}
            placeholder="MCP server name"
            value={form.label}
            onChange={({ target }) => editor.change({ label: target.value })}
          />
        </SettingRow>
        <SettingRow label="Transport" hasField>
          <SegmentedControl
            ariaLabel="Transport"
            appearance="joined"
            value={form.transport}
            options={[
              { value: 'streamable_http', label: TRANSPORT_NAMES.streamable_http },
              { value: 'sse', label: TRANSPORT_NAMES.sse },
            ]}
            onChange={(transport) => editor.change({ transport })}
          />
        </SettingRow>
        <SettingRow label="URL" htmlFor={`${id}-url`} hasField>
          <input
            {...field('url')}
            required
            type="url"
            maxLength={2048}
            placeholder="https://tools.example.com/mcp"
            value={form.url}
            onChange={({ target }) => editor.change({ url: target.value })}
          />
        </SettingRow>
        <SettingRow label="Bearer token env var" htmlFor={`${id}-token`} hasField>
          <input
            {...field('token')}
            maxLength={255}
            placeholder="MCP_BEARER_TOKEN"
            spellCheck={false}
            value={form.bearerTokenEnvVar}
            onChange={({ target }) => editor.change({ bearerTokenEnvVar: target.value })}
          />
        </SettingRow>
      </SettingsGroup>
      <SecretRows
        title="Headers"
        noun="header"
        addLabel="Add header"
        rows={form.headers}
        secret={{ isStored: (row) => isStored(server, row) }}
        onChange={(headers) => editor.change({ headers })}
      />
      <SecretRows
        title="Headers from environment variables"
        noun="header environment variable"
        addLabel="Add variable"
        rows={form.headerEnv}
        onChange={(headerEnv) => editor.change({ headerEnv })}
      />
      <footer className="settings-actions">
        <Button disabled={isSaving} onClick={() => leave('end')}>
          Cancel
        </Button>
        <Button
          type="submit"
          variant="primary"
          loading={isSaving}
          waiting={isIncomplete}
          title={isIncomplete ? 'A server needs a name and a URL' : undefined}
        >
          {server ? 'Save changes' : 'Save'}
        </Button>
      </footer>
    </form>
  )
}
