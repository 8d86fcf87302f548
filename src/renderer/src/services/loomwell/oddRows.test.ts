/*
 * Feeds the clients answers that hold rows or values they do not know, and checks that the rest
 * still gets through. Each test adds a canned answer to the deployment's faults and then makes one
 * read through the real client, so the client's own checks do the sorting. All tests share one
 * deployment and one signed-in page transport.
 */
import { expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { connectAsPage, signInTo } from '../session/testing/signIn'
import { createAccessApi } from './access/accessApi'
import { createAdminApi } from './admin/adminApi'
import { createAgentCatalogClient } from './agents/agentCatalogClient'
import { createAiProvidersClient } from './aiProviders/aiProvidersClient'
import { createIntegrationClient } from './integrations/integrationClient'
import { classificationLabel, createClassificationClient } from './classification'
import { createDocumentAccessClient } from './knowledge/documentAccess'
import { createSpacesClient } from './knowledge/spaces'
import { createScheduleClient } from './schedules/scheduleClient'
import type { LoomwellTransport } from './transport'

const deployment = await startDeployment()
const transport = connectAsPage(signInTo(deployment).session)

/**
 * Three ways for a row to be unreadable: no value, no record, and a record whose `id` is a number
 * and whose other fields are missing.
 */
const odd = [null, 'row', { id: 7 }]
const role = { id: 'r', name: 'Press' }
/**
 * Stands among odd rows inside a provider that itself stands among odd rows, so the nested list is
 * put to the test as well.
 */
const model = { id: 'row', model_id: 'large' }

// Each reader comes down to an array of length 1. The schedules answer holds odd rows alone, so
// its result is wrapped in an array: there the length says that the call resolved instead of
// throwing.
it.each<[string, body: unknown, read: (transport: LoomwellTransport) => Promise<unknown>]>([
  [
    'accounts',
    [...odd, { id: 'u', email: 'a@b.example', role: 'member', is_active: true }],
    (to) => createAdminApi(to).listUsers(),
  ],
  ['roles', { items: [...odd, role] }, async (to) => (await createAccessApi(to).listRoles()).items],
  [
    'agents',
    { items: [...odd, { name: 'A', mcp_connector_ids: [], definition_id: 'a' }] },
    (to) => createAgentCatalogClient(to).listAgents(),
  ],
  [
    'AI providers',
    [...odd, { id: 'p', name: 'P', models: [...odd, model] }],
    (to) => createAiProvidersClient(to).listAiProviders(),
  ],
  [
    'tool servers',
    [...odd, { id: 's', label: 'S', transport: 'sse' }],
    (to) => createIntegrationClient(to).listMcpConnections(),
  ],
  ['schedules', { schedules: odd }, async (to) => [await createScheduleClient(to).listSchedules()]],
])('keeps the other %s when some rows of the list cannot be read', async (_, body, read) => {
  // The answer has to be in place before the read that is to receive it.
  deployment.faults.add({ answer: { status: 200, body } })
  expect(await read(transport)).toHaveLength(1)
})

// The level must come through unchanged: "commenter" goes in and "commenter" is expected back,
// neither dropped nor replaced by a known level.
it('opens a Role with a level of access that this program does not know', async () => {
  const spaces = [{ space_id: 's', name: 'Press', level: 'commenter' }]
  deployment.faults.add({ answer: { status: 200, body: { ...role, capabilities: [], spaces } } })
  expect(await createAccessApi(transport).getRole('r')).toMatchObject({ spaces })
})

/**
 * Carries the user's id both as `userId` and as `user_id`, so that one record can serve all three
 * lists below.
 */
const person = { id: 'g', userId: 'u', user_id: 'u', email: 'a@b.example' }
/**
 * The document's default level is unknown too, so that case meets "commenter" both in the rules
 * and in the grant.
 */
const rules = { canManage: true, defaultLevel: 'commenter', moveLocked: false }
const space = { id: 's', name: 'Press', code: 'press' }

it.each<[string, body: unknown, read: (transport: LoomwellTransport) => Promise<unknown>]>([
  [
    'a Space, as administrators see it',
    { items: [{ ...person, kind: 'direct', level: 'commenter' }] },
    async (to) => (await createAccessApi(to).listSpaceAssignments('s')).items,
  ],
  [
    'a Space',
    { folders: [{ ...space, members: [{ ...person, role: 'commenter' }] }] },
    async (to) => (await createSpacesClient(to).getKnowledgeFolders())[0]?.members,
  ],
  [
    'a document',
    { ...rules, grants: [{ ...person, subjectType: 'user', level: 'commenter' }] },
    async (to) => (await createDocumentAccessClient(to).getDocumentPermissions('a.md')).grants,
  ],
])('lists who may open %s by a right that this program does not know', async (_, body, read) => {
  // A person whose level is unknown still has access, so leaving the row out would make the list
  // of those who may open it too short.
  deployment.faults.add({ answer: { status: 200, body } })
  expect(await read(transport)).toHaveLength(1)
})

it('calls no document unclassified that has a classification which this program does not know', async () => {
  const body = { nodeId: 'n', path: 'a.md', kind: 'document', canEdit: true }
  const classification = 'top_secret'
  deployment.faults.add({ answer: { status: 200, body: { ...body, classification } } })
  const known = await createClassificationClient(transport).getKnowledgeClassification('a.md')
  // The label is made from the unknown value itself: "top_secret" reads "Top secret".
  expect(classificationLabel(known.classification)).toBe('Top secret')
})

it('lists people without an e-mail address among those who may open a Space', async () => {
  // Hides the outer `person` on purpose of this case: here `email` is null, and the name is what
  // tells who it is.
  const person = {
    kind: 'direct',
    user_id: 'u',
    email: null,
    full_name: 'Ann Lee',
    level: 'reader',
  }
  deployment.faults.add({ answer: { status: 200, body: { items: [person] } } })
  const { items } = await createAccessApi(transport).listSpaceAssignments('space')
  // A null address arrives as an empty string, so readers of the list get text either way.
  expect(items).toMatchObject([{ full_name: 'Ann Lee', email: '' }])
})
