/*
 * Answers the agent editor's questions about which models, capability groups, tool servers and
 * Spaces can be picked. Each route maps existing data or a fixed table to the few fields that the
 * editor receives, and none of them changes anything. Only the connector list depends on the
 * person who asks.
 */
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

/** What the editor of an agent offers to choose from. */
export function agentChoiceRoutes({ signedIn }: Routes, { data }: World) {
  // Two providers with three models each give one flat list of six entries. Models of an inactive
  // provider stay in the list with available set to false.
  signedIn.get('/agent-catalog/models', {}, () => ({
    models: data.aiProviders.flatMap((provider) =>
      provider.models.map(({ model_id }) => ({
        provider_label: provider.name,
        model_id,
        display_name: model_id,
        available: provider.is_active,
        supported_thinking_levels: ['none', 'low', 'medium', 'high'],
      })),
    ),
  }))
  const capabilityGroups: [id: string, label: string, description: string][] = [
    ['loomwell', 'Loomwell', 'Read and write the Spaces that the person may use'],
    ['history', 'Conversation history', 'Look things up in earlier chats'],
    ['web_search', 'Web search', 'Search the public web'],
    ['external_image_search', 'Image search', 'Find pictures that may be used freely'],
    ['google', 'Google', 'Mail, calendar and files of a connected account'],
    ['microsoft', 'Microsoft', 'Mail, calendar and files of a connected account'],
    ['pdf', 'PDF tools', 'Read and make PDF files'],
    ['notifications', 'Notifications', 'Send notes to colleagues'],
    ['schedules', 'Schedules', 'Run tasks at a later time'],
    ['analysis', 'Analysis', 'Calculate with data in a sandbox'],
  ]
  // The table holds only texts; the exceptions are decided here by id. Image search is shown as
  // unavailable, and only loomwell has modes to choose from, so clients must expect null for the
  // other groups.
  signedIn.get('/agent-catalog/capability-groups', {}, () =>
    capabilityGroups.map(([id, label, description]) => ({
      id,
      label,
      description,
      available: id !== 'external_image_search',
      modes: id === 'loomwell' ? ['off', 'read_only', 'read_write'] : null,
    })),
  )
  signedIn.get('/agent-catalog/mcp-connectors', {}, ({ user }) =>
    data.toolServers.of(user).map(({ id, name, status }) => ({ id, label: name, status })),
  )
  signedIn.get('/agent-catalog/spaces', {}, () =>
    data.knowledge.spaces.map(({ id, name }) => ({ id, name })),
  )
}
