/*
 * Draws one installed tool server with its state, its sign-in, its editing and removal, and a line
 * about its use. The app record decides what is offered, while a shared authorization store tells
 * whether a sign-in is under way for this app. Removal goes through useAppRemoval, whose saving
 * state also holds back the Edit button. The usage line is read separately, so the row is complete
 * without it.
 */
import { counted } from '@shared/text/counted'
import { RefreshCw } from 'lucide-react'
import { useStore } from 'zustand'
import { relativeTime } from '@shared/time/relativeTime'
import { Button } from '@renderer/kit/controls/Button'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { AppRow, AppStatus } from '@renderer/kit/settings/AppRow'
import { RemovalButton } from '@renderer/kit/settings/RemovalButton'
import { appName } from '@renderer/services/loomwell/integrations/appBlueprints'
import type {
  AppBlueprint,
  AppBlueprintUsage,
} from '@renderer/services/loomwell/integrations/integrationRecords'
import { usePlatform } from '@renderer/services/session/platform'
import { useResource } from '@renderer/services/reading/useResource'
import type { Applications } from '../applicationsOf'
import { useAppRemoval } from '../useAppRemoval'
import { rowIdOf } from './appRows'

interface ToolServerRowProps {
  applications: Applications
  app: AppBlueprint
  /** With another one its use is read again. */
  round: number
  /**
   * Opening the form is the parent's business; the row merely reports the click.
   */
  onEdit(): void
}

/** An installed application: a tool server that everybody shares. */
export function ToolServerRow({ applications, app, round, onEdit }: ToolServerRowProps) {
  const { authorizations, client } = applications
  const { label, url, configured } = app
  const { remove, isSaving } = useAppRemoval(applications, app)
  // The selector yields a boolean for this app alone, so a sign-in begun for another app does not
  // draw this row again.
  const isAuthorizing = useStore(authorizations.store, ({ ids }) => ids.has(app.id))
  // Without an address there is no server to sign in to, so an OAuth app with an empty url shows
  // neither "Authenticate" nor "Reconnect".
  const hasSignIn = app.auth_mode === 'oauth' && Boolean(url)
  // Chooses between the prominent first sign-in and the small reconnect button. A rejected
  // credential counts as well: with auth_required set and no oauth_authorized_at, the row still
  // offers "Reconnect", which fits its status.
  const wasAuthorized = Boolean(app.auth_required || app.oauth_authorized_at)
  // Stays available while a sign-in is under way, so that a browser page closed by mistake can be
  // opened again.
  const authorize = () => void authorizations.begin(app)

  return (
    <AppRow
      id={rowIdOf(app)}
      label={label}
      logoKey={app.app_key}
      status={<ToolServerStatus {...app} />}
      description={[
        app.transport === 'sse' ? 'SSE' : 'Streamable HTTP',
        url || 'no URL set',
        configured ? 'credential stored' : 'no credential',
      ].join(' · ')}
      actions={
        <>
          {hasSignIn && !wasAuthorized && (
            <Button
              variant="primary"
              title={isAuthorizing ? 'Opens the page in your browser again' : undefined}
              onClick={authorize}
            >
              {isAuthorizing ? 'Authorizing…' : 'Authenticate'}
            </Button>
          )}
          {hasSignIn && wasAuthorized && (
            <IconButton
              variant="borderless"
              aria-label={`Reconnect ${label}`}
              title={isAuthorizing ? 'Opens the page in your browser again' : 'Reconnect'}
              onClick={authorize}
            >
              <RefreshCw />
            </IconButton>
          )}
          <Button variant="ghost" waiting={isSaving} aria-label={`Edit ${label}`} onClick={onEdit}>
            Edit
          </Button>
          <RemovalButton name={label} hasSecret={configured === true} onRemove={remove}>
            Nobody on this Deployment can use {label} any more.
          </RemovalButton>
        </>
      }
    >
      <Usage client={client} app={app} round={round} />
    </AppRow>
  )
}

/**
 * The order of the tests is the order of urgency. An app with a stored credential that was
 * rejected has both configured and auth_required set, and has to read "Reconnect required" before
 * the later tests could call it ready.
 */
function ToolServerStatus({ auth_mode, auth_required, configured, enabled }: AppBlueprint) {
  if (auth_required)
    return (
      <AppStatus
        tone="caution"
        detail="The stored credential was rejected by the remote server. Reconnect to restore access."
      >
        Reconnect required
      </AppStatus>
    )
  // A missing configured counts as false here. The auth mode then decides whether the person is
  // sent to a sign-in or asked for a key.
  if (!configured)
    return auth_mode === 'oauth' ? (
      <AppStatus
        tone="caution"
        detail="Authenticate this app via OAuth before users can turn it on."
      >
        Authorization required
      </AppStatus>
    ) : (
      <AppStatus
        tone="caution"
        detail="Add the shared API key before users can turn this Workspace App on."
      >
        Key required
      </AppStatus>
    )
  // Compared with false on purpose of the type: a record without the field counts as enabled, and
  // !enabled would show it as disabled.
  return enabled === false ? (
    <AppStatus detail="This Workspace App is installed but disabled Deployment-wide.">
      Disabled
    </AppStatus>
  ) : (
    <AppStatus tone="good" detail="Configured and available for users to toggle on.">
      Ready
    </AppStatus>
  )
}

/**
 * Takes the client alone out of the applications, since the usage line neither changes the list
 * nor tells notices.
 */
type UsageProps = Pick<Applications, 'client'> & Pick<ToolServerRowProps, 'app' | 'round'>

function Usage({ client, app, round }: UsageProps) {
  // The time comes from the platform's clock and is handed to usageText, which keeps that function
  // free of hidden input.
  const { clock } = usePlatform()
  // Nobody needs it to administrate, so its failure troubles nobody.
  const { data, loading } = useResource(
    () => client.getAppBlueprintUsage(appName(app)).catch(() => null),
    { key: app.id, revision: round },
  )
  // The line is there before its words, so that no row moves.
  if (loading) return <small>&nbsp;</small>
  // A failed read has become null and an unused app yields an empty text; in both cases the line
  // disappears after loading.
  const text = data && usageText(data, clock.now())
  return text && <small>{text}</small>
}

/** "Used 12 times by 3 people · last 2h ago"; empty for what nobody has used. */
function usageText(usage: AppBlueprintUsage, nowMs: number): string {
  // The last part is optional: 12 calls by 3 people without last_used_at give "Used 12 times by 3
  // people", with no dangling separator.
  const { call_count: calls, distinct_user_count: people, last_used_at } = usage
  // Stops before the counting, so that nobody reads "Used 0 times by 0 people".
  if (calls <= 0) return ''
  const times = counted(calls, 'time')
  const users = counted(people, 'person', 'people')
  const last = last_used_at && relativeTime(last_used_at, nowMs)
  return `Used ${times} by ${users}${last ? ` · last ${last}` : ''}`
}
