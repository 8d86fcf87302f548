/*
 * Lists the steps for registering an application at Microsoft, ending with the consent for the
 * whole organisation. The permissions come from the caller, with a general phrase in their place
 * while there are none. The consent step gets its button only where the deployment has a notion of
 * such an address, and that button becomes a link once there is one to open.
 */
import { isWebAddress } from '@shared/text/webAddress'
import { ExternalLink } from 'lucide-react'
import { Button, buttonClassName } from '@renderer/kit/controls/Button'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import './EntraChecklist.css'

interface EntraChecklistProps {
  /**
   * Each permission serves as its own React key, so the list must not contain duplicates.
   */
  requiredPermissions: readonly string[]
  /** Undefined where the deployment knows of none; empty until everything it needs is saved. */
  adminConsentUrl: string | null | undefined
}

/** What an administrator does at Microsoft. */
export const EntraChecklist = ({ requiredPermissions, adminConsentUrl }: EntraChecklistProps) => (
  <SettingsGroup title="Setup checklist">
    <ol className="entra-checklist">
      <li>
        In the Entra admin center, open App registrations and register a new application with a Web
        platform.
      </li>
      <li>Add the Redirect URI below under Authentication → Web.</li>
      <li>Create a client secret under Certificates & secrets and paste its value here.</li>
      <li>
        Under API permissions, add these delegated Microsoft Graph permissions
        {requiredPermissions.length === 0 ? (
          ' for mail, calendar, OneDrive and SharePoint.'
        ) : (
          <>
            :
            <ul aria-label="Required Microsoft Graph permissions">
              {requiredPermissions.map((permission) => (
                <li key={permission}>
                  <code>{permission}</code>
                </li>
              ))}
            </ul>
          </>
        )}
      </li>
      <li>
        Grant admin consent for your organisation so people are not asked to approve each
        permission.
        {adminConsentUrl !== undefined && <AdminConsent url={adminConsentUrl ?? ''} />}
      </li>
    </ol>
  </SettingsGroup>
)

/**
 * Null arrives here as an empty text. Whatever isWebAddress turns down gets a disabled button with
 * the reason and a note of what to save first, so an unusable address never becomes a link.
 */
const AdminConsent = ({ url }: { url: string }) => (
  <div className="entra-consent">
    {isWebAddress(url) ? (
      <a className={buttonClassName()} href={url} target="_blank" rel="noreferrer">
        Grant admin consent
        <ExternalLink />
      </a>
    ) : (
      <>
        <Button disabled="Save the client first.">
          Grant admin consent
          <ExternalLink />
        </Button>
        <small>Save the client ID, client secret and Directory (tenant) ID first.</small>
      </>
    )}
  </div>
)
