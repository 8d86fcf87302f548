/*
 * Shows the deployment's email provider, its state and the form that configures it. The panel
 * reads the setup once as a resource and gives it to both `Status` and `EmailForm`. Whatever
 * either of them saves comes back through `provider.replace`, so both follow the same record. They
 * also share one `tell`, so a notice from one takes the place of the other's. A failed save or
 * test in the form makes the panel read the setup again.
 */
import { useState } from 'react'
import { AppLogo } from '@renderer/kit/controls/AppLogo'
import { StatusPill } from '@renderer/kit/controls/StatusPill'
import { dateAndTime } from '@renderer/kit/lib/dateAndTime'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { SavedToggle } from '@renderer/kit/settings/SavedToggle'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { type Notice, SettingsNotice } from '@renderer/kit/settings/SettingsNotice'
import { createAdminApi } from '@renderer/services/loomwell/admin/adminApi'
import type { EmailProvider } from '@renderer/services/loomwell/admin/adminRecords'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'
import { useResource } from '@renderer/services/reading/useResource'
import { useClient } from '../useClient'
import { EmailForm } from './EmailForm'

/** An older deployment cannot switch sending on and off. */
const isOlder = ({ enabled }: EmailProvider): boolean => enabled === undefined

/** Who sends the deployment's invitations. */
export function EmailPanel() {
  const api = useClient(createAdminApi)
  const provider = useResource(() => api.getEmailProvider(), { remembered: 'email provider' })
  const [notice, tell] = useState<Notice | null>(null)
  const setup = provider.data
  // The empty text can stay blank: `isAnswered` and `hasItems` are the same test, so there is no
  // state that is answered and yet without items.
  return (
    <>
      <SettingsGroup
        isFirst
        title="Email Provider"
        caption="Send operational invitations from this Deployment. Email delivery is optional."
      >
        {setup && <Status setup={setup} tell={tell} onSaved={provider.replace} />}
        <ListRest
          isLoading={provider.loading}
          isAnswered={setup !== null}
          hasItems={setup !== null}
          error={provider.error && formatLoomwellError(provider.error)}
          texts={{ loading: 'Loading Email Provider…', empty: '' }}
          onRetry={() => void provider.refresh()}
        />
      </SettingsGroup>
      {setup && (
        <EmailForm
          setup={setup}
          tell={tell}
          onSaved={provider.replace}
          onFailed={() => void provider.refresh()}
        />
      )}
      <SettingsNotice notice={notice} />
    </>
  )
}

interface StatusProps {
  setup: EmailProvider
  tell(notice: Notice | null): void
  onSaved(setup: EmailProvider): void
}

function Status({ setup, tell, onSaved }: StatusProps) {
  const api = useClient(createAdminApi)
  const { save } = useDeploymentSaving('Email Provider', { tell })
  // A missing `enabled` counts as off here; `isOlder` tells that case apart.
  const isEnabled = setup.enabled === true
  // Switching on takes a valid verification, but a provider that is already on keeps its switch so
  // that it can be turned off. Enabled with status 'invalid' gives true; disabled with status
  // 'invalid' gives false, and the toggle is not shown.
  const mayEnable = setup.configured && !isOlder(setup) && (isEnabled || setup.status === 'valid')

  // The promise of `save` is returned so that the toggle can follow the outcome. The stored setup,
  // not `next`, decides what `checked` shows afterwards.
  const change = (next: boolean) =>
    save(async () => onSaved(await api.setEmailProviderEnabled(next)), {
      done: next
        ? 'Email Provider enabled.'
        : 'Email Provider disabled. New invites will use manual codes.',
    })

  // A validation error takes the place of the hint about switching on. The hint appears for a
  // verified provider that is still off, where everything looks ready but invites are not sent.
  return (
    <>
      <SettingRow
        label="Provider"
        help={
          setup.configured
            ? isOlder(setup) &&
              'This Hollin version supports verification but not Email Provider enablement. Invites will remain manual until Hollin is upgraded.'
            : 'Configure Resend with a verified sending domain. Until the provider is active, invites are created as codes you can share manually.'
        }
      >
        <AppLogo appKey="resend" label="Resend" />
        <span>{nameOf(setup)}</span>
      </SettingRow>
      <SettingRow
        label="Status"
        help={
          setup.last_validation_error ||
          (mayEnable && !isEnabled && 'Invites are not sent yet. Switch this on to send them.')
        }
      >
        <StatusPill {...statusOf(setup)} />
        {mayEnable && (
          <SavedToggle
            label={['Enable Email Provider', 'Disable Email Provider']}
            checked={isEnabled}
            onSave={change}
          />
        )}
      </SettingRow>
      <SettingRow label="From">{setup.from_address || 'Not configured'}</SettingRow>
      <SettingRow label="Last verified">{verificationOf(setup)}</SettingRow>
    </>
  )
}

/** The deployment names it in small letters. */
const nameOf = ({ provider }: EmailProvider) =>
  !provider || provider === 'resend' ? 'Resend' : provider

/**
 * The order of the tests matters. A failed verification comes before `enabled`, so a provider that
 * is on with status 'invalid' reads 'Verification failed' and not 'Enabled'. `as const` keeps the
 * tones as literals, which a plain string type would lose when the result is spread into
 * StatusPill.
 */
function statusOf({ configured, enabled, status }: EmailProvider) {
  if (!configured) return { children: 'Not configured' }
  if (status === 'invalid') return { tone: 'warn', children: 'Verification failed' } as const
  if (enabled) return { tone: 'good', children: 'Enabled' } as const
  return { children: status === 'valid' ? 'Verified' : 'Not verified' }
}

/**
 * A missing or unreadable time yields an invalid Date, whose getTime() is NaN. The fallback before
 * it matters too: new Date(null) would be a valid date in 1970.
 */
function verificationOf({ last_validated_at }: EmailProvider): string {
  const time = new Date(last_validated_at ?? '')
  return Number.isNaN(time.getTime()) ? 'Not verified' : dateAndTime.format(time)
}
