/*
 * Checks who may prepare which change of access, and that a draft is visible only to its maker.
 * The table pairs a person and a command with the status expected from POST /access/drafts;
 * nothing is confirmed, so the tests cover preparation alone.
 */
import { beforeEach, expect, test } from 'vitest'
import { createSampleDeployment, type SampleDeployment } from '../../index.ts'
import { caller } from '../../testing/caller.ts'

let deployment: SampleDeployment
// Each test gets a new deployment, so drafts do not carry over. Vitest runs the returned function
// as the cleanup after the test.
beforeEach(async () => {
  deployment = await createSampleDeployment()
  return () => deployment.close()
})

const roleId = (name: string) => deployment.data.access.roles.find((role) => role.name === name)?.id
const spaceId = (code: string) =>
  deployment.data.knowledge.spaces.find((space) => space.code === code)?.id ?? ''
const press = { kind: 'role_create', name: 'Press', capabilities: [], spaces: {} }

// Commands are functions because the table is built before beforeEach has made a deployment and
// before grant and addTo are initialised. Calling them inside the test gives them real ids.
test.each([
  ['maria', 'lets somebody into her Space', 200, () => grant('brand')],
  ['maria', 'lets somebody into another Space', 403, () => grant('people')],
  [
    'maria',
    'makes a Role for her Space',
    200,
    () => ({ ...press, managed_scope: [spaceId('brand')] }),
  ],
  ['maria', 'makes a Role for everything', 403, () => ({ ...press, managed_scope: [] })],
  ['maria', 'changes a Role of another Space', 403, () => addTo('Hiring')],
  ['admin', 'changes a Role whose Space is his', 200, () => addTo('Hiring')],
  ['admin', 'makes somebody a Super Admin', 200, () => addTo('Super Admin')],
  ['ines', 'makes somebody a Super Admin', 403, () => addTo('Super Admin')],
  ['ines', 'widens the Role that she holds herself', 403, () => addTo('Hiring')],
])('%s %s: %i', async (who, _, status, command) => {
  // The current revision is read right before sending, so a stale one cannot be the reason for a
  // refusal.
  const expected_revision = deployment.data.access.revision()
  const draft = { expected_revision, command: command() }
  expect((await caller(deployment, who)('POST', '/access/drafts', draft)).status).toBe(status)
})

const subject_id = () => deployment.data.personWithEmail('tomas@northlight.example')?.id
const grant = (space: string) => ({
  kind: 'direct_space_grant_set',
  subject_id: subject_id(),
  space_id: spaceId(space),
  level: 'writer',
})
const addTo = (name: string) => ({
  kind: 'role_membership_set',
  role_id: roleId(name),
  subject_id: subject_id(),
  present: true,
})

test('nobody sees the drafts of others', async () => {
  const expected_revision = deployment.data.access.revision()
  const draft = { expected_revision, command: grant('brand') }
  const { body } = await caller(deployment, 'maria')<{ id: string }>(
    'POST',
    '/access/drafts',
    draft,
  )
  const path = `/access/drafts/${body.id}`
  expect((await caller(deployment, 'maria')('GET', path)).status).toBe(200)
  // Even an administrator gets 404 rather than 403, so the answer does not reveal that the draft
  // exists.
  expect((await caller(deployment, 'admin')('GET', path)).status).toBe(404)
})
