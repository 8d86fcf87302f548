/*
 * Fits the general form editor to tool servers by telling it how to recognise a kept form, how to
 * make one from a record and how to strip the secrets. The session and the draft keeper come from
 * the connection.
 */
import type { McpConnection } from '@renderer/services/loomwell/integrations/integrationRecords'
import type { Connection } from '@renderer/services/session/connection'
import {
  createFormEditor,
  type Edited,
  type FormEditor,
} from '@renderer/services/drafts/formEditor'
import { formOf, isServerForm, type ServerForm, withoutSecrets } from './serverForm'

export type EditedServer = Edited<McpConnection, ServerForm>
export type ServerEditor = FormEditor<McpConnection, ServerForm>

/** The form of a tool server. The values of its headers are secrets. */
export const createServerEditor = (
  connection: Pick<Connection, 'session' | 'drafts'>,
): ServerEditor =>
  createFormEditor(connection, {
    kind: 'tool-server',
    isForm: isServerForm,
    formOf,
    withoutSecrets,
  })
