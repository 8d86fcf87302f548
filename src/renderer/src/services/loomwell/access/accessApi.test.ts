/*
 * Runs the access API against one started deployment, signed in as an administrator. The table
 * checks the exact address and header of single requests; the other tests follow whole courses,
 * such as a draft through its confirmation to the receipt. Only the recorded traffic is cleared
 * between tests: roles, accounts and chats that one test changes stay so for the next.
 * `deployment.faults` puts in the answers that the deployment would not give by itself.
 */
import { having, text } from '@shared/json/checks'
import { beforeEach, expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { connectAsPage, signInTo } from '../../session/testing/signIn'
import { admit } from '../invalidAnswer'
import { createAccessApi, type AccessApi } from './accessApi'

const ADMINISTRATOR = 3

const deployment = await startDeployment()
const accessApi = createAccessApi(connectAsPage(signInTo(deployment, ADMINISTRATOR).session))
// Tests take the first recorded request for their own and count them, so those of the sign-in and
// of earlier tests have to go.
beforeEach(() => deployment.traffic.clear())

/**
 * Throws instead of passing undefined on, so that a missing sample shows up here and not as a
 * puzzling failure later.
 */
const first = <Item>([item]: readonly Item[]): Item => {
  if (!item) throw new Error('The sample has none.')
  return item
}

// prettier-ignore
it.each<[request: string, send: (api: AccessApi) => Promise<unknown>]>([
  ['/access/roles?limit=50&offset=0', (api) => api.listRoles()],
  ['/access/accounts?limit=100&offset=0', (api) => api.listAccounts({ q: '' })],
  ['/access/accounts?q=maria&limit=1&offset=0', (api) => api.listAccounts({ q: 'maria', limit: 1 })],
  ['/access/people?q=ann+lee&limit=50&offset=50', (api) => api.listPeople({ offset: 50, q: 'ann lee' })],
  ['/access/spaces?limit=50&offset=0&grantable_only=true', (api) => api.listSpaces({ grantableOnly: true })],
  ['/access/security-log', (api) => api.querySecurityLog()],
  ['/access/security-log?limit=100&outcome=denied', (api) => api.querySecurityLog({ outcome: 'denied', cursor: null, event_name: '', limit: 100 })],
  ['/access/builder/chats?limit=50&offset=0', (api) => api.listBuilderChats()],
])('asks for %s, past every cache', async (request, send) => {
  await send(accessApi)
  const { path, query, headers } = first(deployment.traffic.requests)
  // Writes the query anew in form encoding, where a space becomes `+`, as in `q=ann+lee`. The
  // order stays as it was sent: `limit` precedes `outcome` though the caller named them the other
  // way round, and the null cursor and empty event name are gone.
  const search = new URLSearchParams(query).toString()
  expect(path + (search && `?${search}`)).toBe(`/v1${request}`)
  // Fetch adds this header to a request with the cache mode `no-store`, so it shows that the mode
  // got through.
  expect(headers['cache-control']).toBe('no-cache')
})

it('changes access in steps that somebody can look at', async () => {
  const { revision } = await accessApi.getProfile()
  const space = first((await accessApi.listSpaces()).items)
  const person = first((await accessApi.listPeople({ q: 'tomas' })).items)
  const draft = await accessApi.prepareDraft(revision, {
    kind: 'role_create',
    name: 'Press',
    capabilities: [first(await accessApi.listCapabilities()).key],
    spaces: { [space.id]: 'writer' },
    managed_scope: [],
  })
  // The answer's `id` is that of the receipt, not of the draft.
  const { id, draft_id } = await accessApi.confirmDraft(draft.id, draft.version, 'key')
  expect(draft_id).toBe(draft.id)
  expect(await accessApi.getReceipt(id)).toMatchObject({ committed_revision: revision + 1 })
  expect(await accessApi.getDraft(draft.id)).toMatchObject({ status: 'committed', receipt_id: id })

  const role = first((await accessApi.listRoles({ q: 'press' })).items)
  expect(await accessApi.getRole(role.id)).toMatchObject({ spaces: [{ level: 'writer' }] })
  // The confirmed draft has raised the revision by one; the number read at the start would be out
  // of date here.
  const joining = await accessApi.prepareDraft(revision + 1, {
    kind: 'role_membership_set',
    role_id: role.id,
    subject_id: person.id,
    present: true,
  })
  expect(await accessApi.discardDraft(joining.id)).toMatchObject({ status: 'discarded' })
  expect((await accessApi.listRoleMembers(role.id)).items).toEqual([])
  // The same grant seen from the other side: the Role was created with this Space, so the Space
  // lists the Role.
  expect((await accessApi.listSpaceAssignments(space.id)).items).toContainEqual(
    expect.objectContaining({ kind: 'role', role_id: role.id }),
  )
  expect(await accessApi.getSubjectAccess(person.id)).toMatchObject({ subject: { active: true } })
  // `toMatchObject` compares the length of lists, so `{}` asks for exactly one more role, whatever
  // it is.
  expect(await accessApi.getOwnAccess()).toMatchObject({ roles: [{ name: 'Super Admin' }, {}] })
})

it('looks after accounts', async () => {
  const { id } = first((await accessApi.listAccounts({ q: 'ines' })).items)
  await accessApi.setAccountPassword(id, 'a new password')
  await accessApi.sendAccountPasswordReset(id)
  await accessApi.deactivateAccount(id)
  // Reads the list anew at each call, since the changes themselves return nothing that is checked
  // here.
  const statuses = async () =>
    (await accessApi.listAccounts({ q: 'ines' })).items.map(({ status }) => status)
  expect(await statuses()).toEqual(['inactive'])
  await accessApi.reactivateAccount(id)
  expect(await statuses()).toEqual(['active'])
  await accessApi.deactivateAccount(id)
  await accessApi.deleteAccount(id)
  expect(await statuses()).toEqual([])
})

it('talks about access, and says a thing once for each key', async () => {
  // The empty key is replaced by a fresh one. The answer comes unchecked, so the test admits it
  // before using its `id`.
  const { id } = admit(await accessApi.createBuilderChat(''), having({ id: text }))
  // Two sends with the key "own" leave one message; the third has no key and gets one of its own,
  // which makes two in the end.
  await accessApi.sendBuilderMessage(id, 'Who may publish?', 'own')
  await accessApi.sendBuilderMessage(id, 'Who may publish?', 'own')
  await accessApi.sendBuilderMessage(id, 'And who may delete?')
  expect(await accessApi.getBuilderMessages(id)).toMatchObject({
    items: [{ content: 'Who may publish?' }, { content: 'And who may delete?' }],
  })
})

it('exports the security log as text, and says why it cannot', async () => {
  const file = await accessApi.exportSecurityLog({ limit: 1 })
  // A dot matches no line break, so this asks for exactly two lines: the header and the one entry
  // that the limit allows.
  expect(await file.text()).toMatch(/^occurred_at,.*\n.*\n$/)
  deployment.faults.add({ answer: { status: 403 } })
  await expect(accessApi.exportSecurityLog()).rejects.toMatchObject({
    name: 'LoomwellHttpError',
    code: 'unauthorized',
  })
  // An empty answer is an empty file, not a failure.
  deployment.faults.add({ answer: { status: 200 } })
  expect((await accessApi.exportSecurityLog()).size).toBe(0)
})

it('takes an identifier for nothing but that', async () => {
  await expect(accessApi.getRole('a/b')).rejects.toMatchObject({ httpStatus: 404 })
  expect(first(deployment.traffic.requests).path).toBe('/v1/access/roles/a%2Fb')
  // Percent-encoding leaves dots alone, and an address parser takes `..` for the parent path, so
  // this one is refused before it is sent: the count below stays at the one request for `a/b`.
  await expect(accessApi.getRole('..')).rejects.toMatchObject({ code: 'invalid_path' })
  expect(deployment.traffic.requests).toHaveLength(1)
})
