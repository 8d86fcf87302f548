/*
 * Shows where error reports go and lets an administrator change it. The panel reads the settings
 * as a resource and passes them to the status rows, the form and the guidance, which appear once
 * there is an answer. A saved answer replaces the resource's data, so all three follow it at once;
 * a failed save triggers a new read. Notices from the form are kept here and shown at the bottom.
 */
import { useState } from 'react'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { StatusPill } from '@renderer/kit/controls/StatusPill'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { type Notice, SettingsNotice } from '@renderer/kit/settings/SettingsNotice'
import {
  createWorkspaceSettingsApi,
  type ErrorReporting,
} from '@renderer/services/loomwell/admin/workspaceSettings'
import { formatLoomwellError, isNotOffered } from '@renderer/services/loomwell/transport'
import { useResource } from '@renderer/services/reading/useResource'
import { useClient } from '../useClient'
import { DestinationForm } from './DestinationForm'

/** Where the deployment's processes send their errors. */
export function ErrorReportingPanel() {
  const api = useClient(createWorkspaceSettingsApi)
  const reporting = useResource(() => api.getErrorReporting(), { remembered: 'error reporting' })
  const [notice, tell] = useState<Notice | null>(null)
  const { data: settings, error } = reporting
  // A deployment that does not offer these settings gets a plain message without a retry, as
  // asking again would not help. Other errors go to ListRest, which is given `onRetry`. Once
  // settings are there, the message is not used, even if a later read fails.
  return (
    <>
      <SettingsGroup
        isFirst
        title="Error Reporting"
        caption="Send privacy-filtered Hollin and Agent errors to your Sentry-compatible Bugsink project."
      >
        {settings && <Status settings={settings} />}
        {!settings && isNotOffered(error) ? (
          <FormMessage role="alert">
            Error reporting settings are unavailable on this Deployment.
          </FormMessage>
        ) : (
          <ListRest
            isLoading={reporting.loading}
            isAnswered={settings !== null}
            hasItems={settings !== null}
            error={error && formatLoomwellError(error)}
            texts={{ loading: 'Loading reporting configuration…', empty: '' }}
            onRetry={() => void reporting.refresh()}
          />
        )}
      </SettingsGroup>
      {settings && (
        <>
          <DestinationForm
            settings={settings}
            tell={tell}
            onSaved={reporting.replace}
            onFailed={() => void reporting.refresh()}
          />
          <Guidance settings={settings} />
        </>
      )}
      <SettingsNotice notice={notice} />
    </>
  )
}

function Status({ settings }: { settings: ErrorReporting }) {
  const { title, text } = statusOf(settings)
  // The first value that is neither null nor undefined decides. With `enabled` missing and
  // `enabled_after_restart` true the result is on; an explicit `enabled: false` is off, whatever
  // the second field says.
  const isOn = settings.enabled ?? settings.enabled_after_restart ?? false
  // The restart matters to the pill only when reporting is on: on with `restart_required` reads
  // 'Configured after restart', off reads 'Not configured' either way.
  return (
    <>
      <SettingRow label="Reporting status" help={`${title}. ${text}`}>
        <StatusPill tone={isOn ? 'good' : 'neutral'}>
          {!isOn
            ? 'Not configured'
            : settings.restart_required
              ? 'Configured after restart'
              : 'Configured'}
        </StatusPill>
      </SettingRow>
      <SettingRow label="Admin DSN">{settings.has_admin_dsn ? 'Saved' : 'Not set'}</SettingRow>
      <SettingRow label="API environment DSN">
        {settings.environment_configured ? 'Configured' : 'Not set'}
      </SettingRow>
    </>
  )
}

/**
 * The mode is looked at first, so `environment_configured` decides the text only when the mode is
 * neither 'admin' nor 'disabled'. A saved admin DSN is thus described as taking priority even if
 * the environment has one too.
 */
function statusOf({ environment_configured, mode }: ErrorReporting) {
  if (mode === 'admin')
    return {
      title: 'Admin configuration',
      text: 'The saved admin DSN takes priority over environment values.',
    }
  if (mode === 'disabled')
    return {
      title: 'Previously disabled',
      text: 'Save a configuration below to restore automatic reporting on this older Deployment.',
    }
  return environment_configured
    ? {
        title: 'Environment configuration',
        text: 'The API environment DSN is ready. No activation is needed.',
      }
    : {
        title: 'No destination configured',
        text: 'Add an admin DSN below, or set SENTRY_DSN in the process environment.',
      }
}

/**
 * Shown when the deployment does not report its own refresh interval.
 */
const SECONDS = 5

/** When a change takes effect. */
function Guidance({ settings }: { settings: ErrorReporting }) {
  const { refresh_interval_seconds, restart_required } = settings
  // A missing `restart_required` counts as live updates. With no interval given, the text says
  // 'every 5 seconds'; an interval of 30 gives 'every 30 seconds'.
  const when = restart_required
    ? 'Restart Hollin API, Huey and queue workers after saving. This Deployment does not support live updates.'
    : `Running Hollin API, Huey and queue workers check for saved changes every ${refresh_interval_seconds ?? SECONDS} seconds. No restart is needed for admin DSN changes.`
  // The group has no rows; title and caption carry the whole message. The sentences after `when`
  // hold in both cases, because executor, realtime and environment changes need a restart anyway.
  return (
    <SettingsGroup
      title={restart_required ? 'Restart to apply changes' : 'Changes apply automatically'}
      caption={`${when} Native executor and realtime processes still require a restart after saving. Environment values are separate for each process; changing them still requires a process restart. Status reflects saved configuration and the API environment, not acknowledgements from running workers.`}
    />
  )
}
