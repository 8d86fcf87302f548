/*
 * Shows and changes who may register: two switches, the allowed domains and a warning about
 * unverified addresses. Each change goes through one function, which waits its turn in a queue,
 * reads the policy now in force, applies the change to it and saves the whole. The answer replaces
 * the shared policy, from which the switches, the domain form and the warning are drawn. The
 * warning also asks the deployment whether email is configured.
 */
import { createSerialQueue } from '@shared/async/queue'
import { useState } from 'react'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { SavedToggle } from '@renderer/kit/settings/SavedToggle'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { type Notice, SettingsNotice } from '@renderer/kit/settings/SettingsNotice'
import { SettingsWarning } from '@renderer/kit/settings/SettingsWarning'
import {
  createWorkspaceSettingsApi,
  type RegistrationPolicy,
} from '@renderer/services/loomwell/admin/workspaceSettings'
import { readPublicCapability } from '@renderer/services/loomwell/capabilities'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'
import { useResource } from '@renderer/services/reading/useResource'
import { useClient, useOwnConnection } from '../useClient'
import { DomainsForm } from './DomainsForm'

export function RegistrationPanel() {
  const api = useClient(createWorkspaceSettingsApi)
  const policy = useResource(() => api.getRegistration(), { remembered: 'registration' })
  const [notice, tell] = useState<Notice | null>(null)
  const { save } = useDeploymentSaving('Registration', { tell })
  // React calls createSerialQueue once, on first render, and keeps its result. A queue made on
  // each render would not hold back writes begun in an earlier one.
  const [inTurn] = useState(createSerialQueue)

  /** Changes what is in force now, which may not be what the page shows. */
  const change = (next: (now: RegistrationPolicy) => Partial<RegistrationPolicy>, done: string) => {
    // Reading and saving form one queued step. If both switches are flipped quickly, the second
    // read happens after the first save; otherwise it could read the old policy and write the
    // first switch back to its former position.
    const write = async () => {
      const now = await api.getRegistration()
      // The whole policy is sent, with the changed keys laid over the fresh values, so settings
      // that this change does not name keep what is in force.
      policy.replace(await api.saveRegistration({ ...now, ...next(now) }))
    }
    // The promise of the save is returned because callers depend on it: the domain form drops its
    // draft only when it yields true.
    return inTurn(() => save(write, { done }))
  }
  // A switch sets a fixed value, so it ignores the current policy, whereas the domain form needs
  // the current list to work out its own.
  const changeSwitch = (next: Partial<RegistrationPolicy>) =>
    change(() => next, 'Registration settings saved.')

  return (
    <>
      <SettingsGroup
        isFirst
        title="Registration"
        caption="Control whether new users can self-register with an invite key, and which verified Google email domains may use Google SSO."
      >
        {policy.data && (
          <>
            <SettingRow
              label="Allow new user registration"
              help="When off, the Register screen is disabled and only existing users can sign in."
            >
              <SavedToggle
                label="Allow new user registration"
                checked={policy.data.isOpen}
                onSave={(isOpen) => changeSwitch({ isOpen })}
              />
            </SettingRow>
            <SettingRow
              label="Require an invite to register"
              help="When off, anyone can register without an invite. Approved domains, if set, still apply."
            >
              <SavedToggle
                label="Require an invite to register"
                checked={policy.data.requiresInvite}
                onSave={(requiresInvite) => changeSwitch({ requiresInvite })}
              />
            </SettingRow>
            <UnverifiedWarning policy={policy.data} />
          </>
        )}
        <ListRest
          isLoading={policy.loading}
          isAnswered={policy.data !== null}
          hasItems={policy.data !== null}
          error={policy.error && formatLoomwellError(policy.error)}
          texts={{ loading: 'Loading registration settings…', empty: '' }}
          onRetry={() => void policy.refresh()}
        />
      </SettingsGroup>
      {policy.data && (
        <DomainsForm
          saved={policy.data.domains}
          onSave={(changeDomains) =>
            change((now) => ({ domains: changeDomains(now.domains) }), 'Domains saved.')
          }
        />
      )}
      <SettingsNotice notice={notice} />
    </>
  )
}

/** Without e-mail nobody has to prove that an address is theirs. */
function UnverifiedWarning({ policy }: { policy: RegistrationPolicy }) {
  const { transport } = useOwnConnection()
  // The thrown error leaves this resource without data, which keeps the warning hidden. The error
  // itself is not displayed, as the panel works without this answer.
  const capability = useResource(async () => {
    const answer = await readPublicCapability(transport)
    // Nothing is said before the deployment has answered.
    if (!answer.discovery.available) throw new Error('Nobody knows whether e-mail is set up.')
    return answer
  })
  // Needs a definite answer: without data, or where discovery is not supported, the result is
  // falsy and nothing is claimed about email.
  const isUnverified = capability.data?.discovery.supported && !capability.data.emailConfigured
  // Closed registration or a required invite also hides the warning, since its text speaks of
  // anyone being able to create an account.
  if (!isUnverified || !policy.isOpen || policy.requiresInvite) return null
  // An empty domain list means that any address is accepted, so the wording depends on the list:
  // with "example.com" in it the text says "on an approved email domain".
  const who = policy.domains.length > 0 ? 'on an approved email domain' : 'with any email address'
  return (
    <SettingsWarning
      text={`Email verification is unavailable. With invite requirement off, anyone ${who} can create a password account without verifying their email address.`}
    />
  )
}
