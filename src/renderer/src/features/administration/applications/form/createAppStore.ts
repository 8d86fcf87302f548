import { mergeChanges } from '@renderer/services/drafts/mergeChanges'
import {
  type AppBlueprintClient,
  appName,
} from '@renderer/services/loomwell/integrations/appBlueprints'
import type {
  AppBlueprint,
  AppBlueprintChange,
} from '@renderer/services/loomwell/integrations/integrationRecords'
import { isOutcomeUnknown } from '@renderer/services/loomwell/transport'
import { type AppForm, appKeyOf, credentialOf, formOf } from './appForm'
import { CATALOGUE_KEYS, isTaken } from './appKeys'
import type { EditedApp } from './createAppEditor'

/** Nothing was sent: the person has to change the form. */
export class AppKeyProblem extends Error {}

/** A new application whose arrival nobody has confirmed yet. */
interface SentApp {
  change: AppBlueprintChange
  /** The ids that there were before. */
  before: ReadonlySet<string>
}

export interface AppStore {
  /** Calls back as soon as the application is stored, and again once its credential is. */
  save(edited: EditedApp, onStored: (app: AppBlueprint) => void, signal: AbortSignal): Promise<void>
  /** The next new application is another one. */
  forget(): void
}

/**
 * Stores applications. A key that another one has is refused: the deployment would take it for a change of that
 * one, and send its stored credential to the new address.
 */
export function createAppStore(
  client: Pick<
    AppBlueprintClient,
    'listAppBlueprints' | 'setAppBlueprintKey' | 'upsertAppBlueprint'
  >,
): AppStore {
  let sent: SentApp | null = null
  function findSent(apps: readonly AppBlueprint[]): AppBlueprint | null {
    if (!sent) return null
    const { before, change } = sent
    const isSame = (app: AppBlueprint) =>
      app.app_key === change.app_key && app.label === change.label
    return apps.find((app) => !before.has(app.id) && isSame(app)) ?? null
  }

  /** Sends a new application once, whatever becomes of the answer. */
  async function add(change: AppBlueprintChange, apps: readonly AppBlueprint[]) {
    sent = { change, before: new Set(apps.map(({ id }) => id)) }
    try {
      return await client.upsertAppBlueprint(change)
    } catch (failure) {
      if (!isOutcomeUnknown(failure)) sent = null
      const arrived = findSent(await client.listAppBlueprints().catch(() => []))
      if (!arrived) throw failure
      return arrived
    }
  }

  /** Whoever has typed over both its name and its address means another one. */
  const isSent = ({ label, url }: AppForm) =>
    sent?.change.label === label.trim() || sent?.change.url === url.trim()

  async function store({ record, form }: EditedApp, signal: AbortSignal): Promise<AppBlueprint> {
    const apps = await client.listAppBlueprints()
    signal.throwIfAborted()
    const known = record ?? (isSent(form) ? findSent(apps) : null)
    const wanted = record ? withNewest(form, record, apps) : form
    const taken = apps.flatMap(({ app_key, id }) => (app_key && id !== known?.id ? [app_key] : []))
    const app_key = keyFor(wanted, known, taken)
    const change = {
      app_key,
      label: wanted.label.trim(),
      transport: wanted.transport,
      url: wanted.url.trim(),
      auth_mode: authModeOf(wanted, known),
    }
    if (known) {
      const kind = known.kind?.trim()
      return client.upsertAppBlueprint({ id: known.id, ...change, ...(kind && { kind }) })
    }
    return add(change, apps)
  }

  return {
    async save(edited, onStored, signal) {
      const app = await store(edited, signal)
      // Whoever was told that nobody answers may send it again, and means the same application.
      signal.throwIfAborted()
      sent = null
      onStored(app)
      const credential = credentialOf(edited.form)
      if (credential) onStored(await client.setAppBlueprintKey(appName(app), credential))
    },
    forget() {
      sent = null
    },
  }
}

/** What a colleague has changed meanwhile stays, but a new credential goes only to the address that was on screen. */
function withNewest(form: AppForm, record: AppBlueprint, apps: readonly AppBlueprint[]): AppForm {
  const now = apps.find(({ id }) => id === record.id)
  if (!now || form.apiKey.trim()) return form
  return mergeChanges(formOf(record), form, formOf(now), { isWhole: (place) => place.length > 0 })
}

/** What nobody has chosen stays as it is. */
const authModeOf = ({ authMode }: AppForm, app: AppBlueprint | null): string =>
  authMode === 'oauth' ? 'oauth' : (authMode === null && app?.auth_mode) || 'api_key'

function keyFor(form: AppForm, app: AppBlueprint | null, taken: readonly string[]): string {
  const key = appKeyOf(form, app, [...CATALOGUE_KEYS, ...taken])
  if (!key)
    throw new AppKeyProblem('Every app key made from this name is taken. Enter another one.')
  if (!app?.app_key && isTaken(key, taken))
    throw new AppKeyProblem(`Another Workspace App has the app key "${key}". Enter another one.`)
  return key
}
