import { type Checked, exactly, nullable, oneOf, text } from '@shared/json/checks'
import type { AppCredential } from '@renderer/services/loomwell/integrations/appBlueprints'
import type { AppBlueprint } from '@renderer/services/loomwell/integrations/integrationRecords'
import { uniqueAppKey } from './appKeys'

export const isAppForm = exactly({
  label: text,
  url: text,
  /** "streamable_http" or "sse". */
  transport: text,
  /** How the server recognises the deployment. Null: as it does now, which nobody is told. */
  authMode: nullable(oneOf(['bearer', 'header', 'oauth', 'none'])),
  headerName: text,
  apiKey: text,
  /** Null until somebody has typed one. */
  appKey: nullable(text),
})
export type AppForm = Checked<typeof isAppForm>

const DEFAULT_HEADER = 'x-api-key'

export const formOf = (app: AppBlueprint | null): AppForm => ({
  label: app?.label ?? '',
  url: app?.url ?? '',
  transport: app?.transport ?? 'streamable_http',
  authMode: !app ? 'bearer' : app.auth_mode === 'oauth' ? 'oauth' : null,
  headerName: DEFAULT_HEADER,
  apiKey: '',
  appKey: null,
})

/** What may lie on the disk until the form is saved. */
export const withoutSecrets = (form: AppForm): AppForm => ({ ...form, apiKey: '' })

export const isComplete = ({ authMode, headerName, label, url }: AppForm): boolean =>
  Boolean(label.trim() && url.trim() && (authMode !== 'header' || headerName.trim()))

/**
 * The key that the application will have: its own for good, else what was typed, else one made from its name. Empty
 * where there is neither.
 */
export function appKeyOf(
  { appKey, label }: Pick<AppForm, 'appKey' | 'label'>,
  app: AppBlueprint | null,
  taken: readonly string[],
): string {
  if (app?.app_key) return app.app_key
  const typed = appKey?.trim()
  if (typed) return typed
  return appKey === null && !label.trim() ? '' : (uniqueAppKey(label, taken) ?? '')
}

/** A token as the header has it, whether the word before it was pasted or not. */
export const bearerCredential = (token: string): AppCredential => ({
  api_key: `Bearer ${token.trim().replace(/^bearer\s+/i, '')}`,
  header_name: 'Authorization',
})

/** What there is to store apart from the application; null when nothing was typed or is needed. */
export function credentialOf({ apiKey, authMode, headerName }: AppForm): AppCredential | null {
  const api_key = apiKey.trim()
  if (!api_key) return null
  if (authMode === 'bearer') return bearerCredential(api_key)
  if (authMode === 'header') return { api_key, header_name: headerName.trim() || DEFAULT_HEADER }
  return null
}
