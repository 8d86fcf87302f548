/*
 * Asks for a GitHub personal access token, sends it to be stored, and hands the app record that
 * comes back to the caller. The dialog closes after a successful save; after a failure it stays
 * open with the error, and the catalogue is read again.
 */
import { type FormEvent, useState } from 'react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { SecretField } from '@renderer/kit/controls/SecretField'
import type { ManagedMcpApp } from '@renderer/services/loomwell/integrations/integrationRecords'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'
import type { Connections } from '../connectionsOf'

const NEW_TOKEN = 'https://github.com/settings/personal-access-tokens/new'
const TOKEN_DOCS =
  'https://docs.github.com/en/authentication/keeping-your-account-and-data-secure/managing-your-personal-access-tokens'

interface GithubTokenDialogProps {
  connections: Connections
  /**
   * Runs inside the save, once the token has been accepted, and so before onClose.
   */
  onConnected(app: ManagedMcpApp): void
  onClose(): void
}

/**
 * While the token is being saved, the modal's own close does nothing and the field is read-only,
 * so the outcome still finds the dialog open.
 */
export function GithubTokenDialog({ connections, onConnected, onClose }: GithubTokenDialogProps) {
  const { catalogue, client, notices } = connections
  // Lives as long as the dialog is mounted. The row unmounts it on close, so a dialog opened again
  // starts empty.
  const [token, setToken] = useState('')
  // Success goes to the notices, as the dialog is gone by then. A failure comes back as error and
  // is shown above the field, where the token can be corrected.
  const { save, isSaving, error } = useDeploymentSaving('GitHub', {
    done: 'GitHub connected.',
    tell: notices.tellSuccess,
  })

  async function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault()
    // The trimmed text is both what is sent and what is named as secret, so the two match: a
    // pasted " abc " counts as "abc" in both places.
    const secret = token.trim()
    const write = async () => onConnected(await client.configureManagedGithubMcpToken(secret))
    // After a lost answer the token may have been stored all the same, so the new read lets the
    // row show what the server holds.
    if (await save(write, { secrets: [secret] })) onClose()
    else void catalogue.refresh()
  }

  return (
    <AppModal
      ariaLabel="Configure GitHub MCP token"
      title="Connect GitHub"
      description="GitHub MCP uses a personal access token. Loomwell stores it encrypted and sends it as an Authorization header."
      closeLabel="Cancel GitHub token setup"
      onClose={isSaving ? () => {} : onClose}
    >
      <form className="connect-form" onSubmit={(event) => void submit(event)}>
        <p className="connect-links">
          <a href={NEW_TOKEN} target="_blank" rel="noreferrer">
            Create a GitHub token
          </a>
          <a href={TOKEN_DOCS} target="_blank" rel="noreferrer">
            GitHub token docs
          </a>
        </p>
        {error && <FormMessage role="alert">{error}</FormMessage>}
        <SecretField
          autoFocus
          label="Personal access token"
          placeholder="github_pat_…"
          readOnly={isSaving}
          value={token}
          onChange={({ target }) => setToken(target.value)}
        />
        <div className="app-modal-actions">
          <Button waiting={isSaving} onClick={onClose}>
            Cancel
          </Button>
          <Button
            type="submit"
            variant="primary"
            loading={isSaving}
            disabled={!token.trim() && 'Enter the token first.'}
          >
            {isSaving ? 'Saving…' : 'Save token'}
          </Button>
        </div>
      </form>
    </AppModal>
  )
}
