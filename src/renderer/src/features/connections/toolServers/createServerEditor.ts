import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { McpConnection } from '@renderer/services/loomwell/integrations/integrationRecords'
import type { Connection } from '@renderer/services/session/connection'
import { keptValuesOf } from '@renderer/services/session/keptValues'
import { formOf, isServerForm, type ServerForm, withoutSecrets } from './serverForm'

export interface EditedServer {
  /** As the deployment has it; null for a new one. */
  server: McpConnection | null
  form: ServerForm
}

/**
 * The form of a tool server. What was typed is there when it is opened again, until it is saved or cancelled. The
 * values of headers are never written to the disk: they last as long as the page.
 */
export interface ServerEditor {
  /** `edited` is null while there is no form. */
  readonly store: ReadableStore<{ edited: EditedServer | null }>
  open(server: McpConnection | null): Promise<void>
  change(part: Partial<ServerForm>): void
  /** The deployment has stored some of it: the rest is still to be saved, to what there is now. */
  follow(server: McpConnection): void
  close(): void
  /** Closes the form and forgets what was typed. */
  end(): void
}

const NEW = 'new'

export function createServerEditor(
  connection: Pick<Connection, 'session' | 'drafts'>,
): ServerEditor {
  const store = createStore<{ edited: EditedServer | null }>()(() => ({ edited: null }))
  const kept = keptValuesOf<ServerForm>(connection, 'tool-server', isServerForm)
  const typed = new Map<string, ServerForm>()
  const close = () => store.setState({ edited: null })

  function keep(id: string, form: ServerForm | null) {
    if (form) typed.set(id, form)
    else typed.delete(id)
    kept.keep(id, form && withoutSecrets(form))
  }

  return {
    store,
    close,
    async open(server) {
      const id = server?.id ?? NEW
      const form = typed.get(id) ?? (await kept.read(id)).at(-1) ?? formOf(server)
      store.setState({ edited: { server, form } })
    },
    change(part) {
      const { edited } = store.getState()
      if (!edited) return
      const form = { ...edited.form, ...part }
      store.setState({ edited: { ...edited, form } })
      keep(edited.server?.id ?? NEW, form)
    },
    follow(server) {
      const { edited } = store.getState()
      if (!edited) return
      keep(edited.server?.id ?? NEW, null)
      keep(server.id, edited.form)
      store.setState({ edited: { ...edited, server } })
    },
    end() {
      const { edited } = store.getState()
      if (edited) keep(edited.server?.id ?? NEW, null)
      close()
    },
  }
}
