/*
 * Offers the applications that can still be installed, and drops an offer once the list holds an
 * app with the same app_key. The two offers take different paths. GitHub needs a token first, so
 * its button merely reports the click through onRequestGithubToken. Replicate needs no input, so
 * its row writes the blueprint at once through the shared list saving and then hands the created
 * record to onInstalled.
 */
import { Button } from '@renderer/kit/controls/Button'
import { AppRow } from '@renderer/kit/settings/AppRow'
import type { AppBlueprint } from '@renderer/services/loomwell/integrations/integrationRecords'
import { wordDeploymentFailure } from '@renderer/services/saving/useDeploymentSaving'
import { useListSaving } from '@renderer/services/saving/useListSaving'
import type { Applications } from '../applicationsOf'

interface CatalogueRowsProps {
  applications: Applications
  apps: readonly AppBlueprint[]
  onRequestGithubToken(): void
  onInstalled(app: AppBlueprint): void
}

/** Well-known applications that are not installed yet. */
export const CatalogueRows = ({
  applications,
  apps,
  onRequestGithubToken,
  onInstalled,
}: CatalogueRowsProps) => (
  <>
    {!apps.some(({ app_key }) => app_key === 'github') && (
      <AppRow
        label="GitHub"
        logoKey="github"
        description="Install a Deployment-wide GitHub integration with one shared personal access token. Users search repositories, issues, pull requests, and code without connecting their own account."
        actions={
          <Button aria-label="Install GitHub" onClick={onRequestGithubToken}>
            Install
          </Button>
        }
      />
    )}
    {!apps.some(({ app_key }) => app_key === 'replicate') && (
      <ReplicateRow applications={applications} onInstalled={onInstalled} />
    )}
  </>
)

/**
 * The saving state lives in this row, so it exists as long as the offer is mounted and goes with
 * it when Replicate appears in apps.
 */
function ReplicateRow(props: Pick<CatalogueRowsProps, 'applications' | 'onInstalled'>) {
  const { apps, client, notices } = props.applications
  const { save, isSaving } = useListSaving('Replicate', apps, notices)

  async function install() {
    let installed: AppBlueprint | null = null
    // The record leaves the callback through the outer variable, which stays null when the request
    // rejects.
    const write = async () => {
      installed = await client.upsertAppBlueprint({ app_key: 'replicate' })
    }
    await save(write, {
      done: 'Replicate installed. Click "Authenticate" below to finish connecting it.',
      failure: (cause) => `Couldn't install Replicate: ${wordDeploymentFailure(cause)}`,
    })
    // Asks for the record itself, because onInstalled needs it: after a rejected request there is
    // none to hand on.
    if (installed) props.onInstalled(installed)
  }
  return (
    <AppRow
      label="Replicate"
      logoKey="replicate"
      description="Run models on Replicate via MCP. An admin authorizes once via OAuth and every user shares that grant — no per-user connection needed."
      actions={
        <Button aria-label="Install Replicate" loading={isSaving} onClick={() => void install()}>
          {isSaving ? 'Installing…' : 'Install'}
        </Button>
      }
    />
  )
}
