/*
 * Renders the pane over a real catalogue with a stubbed fetch, to check that a refused restore is
 * reported inside the details dialog.
 */
import { fireEvent, render, screen, within } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { atEnd } from '@shared/testing/atEnd'
import { testConnection } from '@renderer/services/session/testing/signIn'
import { createAgentCatalogue } from '../catalogue/createAgentCatalogue'
import { AgentsPane } from './AgentsPane'

const AGENT = { key: 'writer', definition_id: 'd-1', name: 'Writer', mcp_connector_ids: [] }
const session = {
  instanceId: 'one',
  apiBase: 'https://loomwell.example/v1',
  userId: 'maria',
  accessToken: () => 'token',
  signal: new AbortController().signal,
}

// Puts the real fetch back, so that the stub does not reach another test.
afterEach(() => void vi.unstubAllGlobals())

it('tells whoever restores an agent that this has failed, over the page', async () => {
  // Only the restore is refused. Other requests share one body, which carries both items and
  // models.
  vi.stubGlobal('fetch', async (address: string | URL) =>
    String(address).endsWith('/restore')
      ? new Response('{}', { status: 403 })
      : Response.json({ items: [{ ...AGENT, archived: true }], models: [] }),
  )
  const catalogue = createAgentCatalogue(testConnection(session))
  atEnd(catalogue.start())
  // The card can be clicked only after the catalogue has read its agents.
  await expect.poll(() => catalogue.find('writer')).toBeDefined()
  render(
    <AgentsPane
      catalogue={catalogue}
      editing={null}
      onEdit={() => {}}
      runsButton={null}
      showsRuns={false}
    >
      {null}
    </AgentsPane>,
  )
  fireEvent.click(screen.getByRole('button', { name: /Writer/ }))
  // Searching within the dialog matters: an alert elsewhere on the page would not do.
  const dialog = within(screen.getByRole('dialog'))
  fireEvent.click(dialog.getByRole('button', { name: 'Restore' }))
  await dialog.findByRole('alert')
})
