/*
 * Lists integrations whose setup happens in administration sections of their own, and leads there.
 * SetupRows decides by the person's rights which rows exist, and gives each one the request that
 * tells whether its setup is configured. SetupRow performs that read, repeats it when round
 * changes, and turns the answer into a "Manage" or "Install" button. Nothing is saved here: the
 * button just opens the section.
 */
import { Button } from '@renderer/kit/controls/Button'
import { AppRow, AppStatus } from '@renderer/kit/settings/AppRow'
import { createAdminApi } from '@renderer/services/loomwell/admin/adminApi'
import { createOAuthSetupClient } from '@renderer/services/loomwell/oauthSetup/oauthSetupClient'
import { formatLoomwellError, isNotOffered } from '@renderer/services/loomwell/transport'
import { useResource } from '@renderer/services/reading/useResource'
import { useSettingsNavigation } from '@renderer/services/workspace/useSettingsNavigation'
import { useKnownAccess } from '../../knownAccess'
import { useClient } from '../../useClient'

/** What is set up in sections of their own, for those who may open these. */
export function SetupRows({ round }: Pick<SetupRowProps, 'round'>) {
  // The rights are checked before a row is mounted, so no setup is requested for a person who may
  // not open its section.
  const { rights } = useKnownAccess()
  const oauth = useClient(createOAuthSetupClient)
  const admin = useClient(createAdminApi)
  // A role that grants everything passes without a look at the single capabilities; otherwise the
  // named one must be held. Someone with just manage_email therefore sees Resend and neither of
  // the sign-in rows.
  const may = (capability: string) => rights.isByRole || rights.has(capability)
  return (
    <>
      {may('manage_registration') && (
        <>
          <SetupRow
            section="oauth-google"
            logoKey="google"
            title="Google SSO"
            description="Connect Google SSO — Gmail, Google Calendar, and Google sign-in — through one shared OAuth client. Installing opens the Google OAuth setup, where an admin saves the client credentials."
            round={round}
            read={oauth.getGoogleOAuthSetup}
          />
          <SetupRow
            section="oauth-microsoft"
            logoKey="microsoft"
            title="Microsoft Entra ID"
            description="Connect Microsoft Entra ID — Microsoft sign-in, mail, calendar, OneDrive and SharePoint — through one app registration. Installing opens the Microsoft Entra ID setup, where an admin saves the app registration details."
            round={round}
            read={oauth.getMicrosoftOAuthSetup}
          />
        </>
      )}
      {may('manage_email') && (
        <SetupRow
          section="email"
          logoKey="resend"
          title="Resend"
          description="Connect Resend — send operational invitations from this Deployment through one shared sending key. Installing opens the Email Provider setup, where an admin saves the sender, from address, and API key."
          round={round}
          read={admin.getEmailProvider}
        />
      )}
    </>
  )
}

interface SetupRowProps {
  /**
   * Passed unchanged to openAdministration, so it has to be the name of an existing administration
   * section.
   */
  section: string
  logoKey: string
  title: string
  description: string
  /** With another one it is read again. */
  round: number
  /**
   * Handed over as a bare function and taken out of the props, so an implementation cannot rely on
   * "this".
   */
  read(): Promise<{ configured: boolean }>
}

function SetupRow(props: SetupRowProps) {
  const { section, logoKey, title, description, round, read } = props
  const { openAdministration } = useSettingsNavigation()
  // The round serves as revision, so the parent can have the state read again after a setup has
  // changed.
  const setup = useResource(read, { revision: round })
  // Older deployments lack it.
  if (isNotOffered(setup.error)) return null
  // Before an answer this is "Install" too, but the button waits for data, so nobody sees the
  // guess. If a later read fails while earlier data is kept, the button stays and the caution is
  // left out.
  const action = setup.data?.configured ? 'Manage' : 'Install'
  return (
    <AppRow
      label={title}
      logoKey={logoKey}
      description={description}
      status={
        setup.error &&
        !setup.data && (
          <AppStatus tone="caution" detail={formatLoomwellError(setup.error)}>
            Could not be read
          </AppStatus>
        )
      }
      actions={
        setup.data && (
          <Button aria-label={`${action} ${title}`} onClick={() => openAdministration(section)}>
            {action}
          </Button>
        )
      }
    />
  )
}
