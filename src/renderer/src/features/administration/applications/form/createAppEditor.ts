/*
 * Builds the editor for application forms by giving the general form editor the check, the
 * starting form and the removal of secrets that belong to them.
 */
import type { AppBlueprint } from '@renderer/services/loomwell/integrations/integrationRecords'
import type { Connection } from '@renderer/services/session/connection'
import {
  createFormEditor,
  type Edited,
  type FormEditor,
} from '@renderer/services/drafts/formEditor'
import { type AppForm, formOf, isAppForm, withoutSecrets } from './appForm'

export type EditedApp = Edited<AppBlueprint, AppForm>
export type AppEditor = FormEditor<AppBlueprint, AppForm>

/**
 * `formOf` also serves new applications: for null it gives an empty form in bearer mode.
 */
export const createAppEditor = (connection: Pick<Connection, 'session' | 'drafts'>): AppEditor =>
  createFormEditor(connection, { kind: 'workspace-app', isForm: isAppForm, formOf, withoutSecrets })
