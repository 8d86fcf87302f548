/*
 * Runs the knowledge clients against a sample deployment, with the whole suite repeated for each
 * entry of `runtimes`, so that every transport has to give the same answers. Each test signs in,
 * changes something through a client and reads it back, often through a second call or another
 * client. Within a test the order matters, because later steps use the ids, hashes and paths that
 * earlier ones returned. The tables after the suite need no deployment: they feed hand-written
 * answers to the functions that read Spaces, search results and capabilities.
 */
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { beforeEach, describe, expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { signInTo } from '../../session/testing/signIn'
import { createAssetClient } from '../assets/assetClient'
import { createClassificationClient } from '../classification'
import { runtimes } from '../testing/runtimes'
import { createKnowledgeClient } from './knowledgeClient'
import { createDocumentAccessClient } from './documentAccess'
import { maySearchEverywhere, normalizeKnowledgeSearch } from './search'
import { createSpacesClient, normalizeKnowledgeFolder } from './spaces'

const DOCUMENT = 'engineering/Notes/Supplier call.md'
const PNG = Uint8Array.from([137, 80, 78, 71])

describe.each(runtimes)('%s', (_, connect) => {
  let deployment: SampleDeployment
  // The tests rename, move and reclassify shared sample content, so each one starts its own
  // deployment. Otherwise the move test would leave nothing at DOCUMENT for the tests after it.
  beforeEach(async () => {
    deployment = await startDeployment()
  })

  // Call this only inside a test: `deployment` is assigned in `beforeEach` and is still undefined
  // while the suite is being collected.
  const signIn = (person = 0) => connect(signInTo(deployment, person).session)

  it('people make a Space, share it and give it up again', async () => {
    const spaces = createSpacesClient(signIn())
    const made = await spaces.createKnowledgeFolder('Brand studio', 'deployment')
    // An unreadable role is read as "reader", so "admin" here proves that the deployment really
    // sent it. "reader" for everybody proves less, being also the fallback.
    expect(made).toMatchObject({ code: 'brand-studio', role: 'admin', everyoneRole: 'reader' })
    const { id } = made
    // Skips the first person, who is the one signed in, and takes the second as the member to add.
    const [, ines] = deployment.data.people
    await spaces.renameKnowledgeFolder(id, 'Studio')
    await spaces.updateKnowledgeFolderEveryone(id, 'writer')
    await spaces.addKnowledgeFolderMemberByEmail(id, ines?.email ?? '', 'reader')
    await spaces.updateKnowledgeFolderMember(id, ines?.id ?? '', 'writer')
    const studio = (await spaces.getKnowledgeFolders()).find((space) => space.id === id)
    // `toMatchObject` also compares the length of arrays, so this allows exactly two members, in
    // this order.
    expect(studio).toMatchObject({
      name: 'Studio',
      everyoneRole: 'writer',
      members: [{ role: 'admin' }, { email: ines?.email, role: 'writer' }],
    })
    await spaces.removeKnowledgeFolderMember(id, ines?.id ?? '')
    // The rename above took this name, so the clash needs the first Space to exist still; deleting
    // it has to come afterwards.
    await expect(spaces.createKnowledgeFolder('Studio')).rejects.toMatchObject({
      code: 'space_conflict',
      httpStatus: 409,
    })
    await spaces.deleteKnowledgeFolder(id)
    // With `true` the wider, company-wide list is asked for, so the Space must be gone from there
    // as well.
    expect((await spaces.getKnowledgeFolders(true)).map((space) => space.id)).not.toContain(id)
  })

  it('people decide who may do what with a document', async () => {
    const access = createDocumentAccessClient(signIn())
    const lock = { defaultLevel: 'read_only', moveLocked: true, agentReadOnly: true } as const
    await access.updateDocumentLock(DOCUMENT, lock)
    const subjectUserId = deployment.data.people[1]?.id
    await access.addDocumentGrant(DOCUMENT, { subjectType: 'user', subjectUserId, level: 'edit' })
    const added = await access.getDocumentPermissions(DOCUMENT)
    expect(added).toMatchObject({ ...lock, canManage: true, grants: [{ subjectUserId }] })
    // Adding a grant answers nothing, so its id can only come from reading the permissions again.
    const id = added.grants[0]?.id ?? ''
    await access.changeDocumentGrant(DOCUMENT, id, 'full_control')
    const grants = async () => (await access.getDocumentPermissions(DOCUMENT)).grants
    expect(await grants()).toMatchObject([{ id, level: 'full_control' }])
    await access.removeDocumentGrant(DOCUMENT, id)
    expect(await grants()).toEqual([])
  })

  it('people move classified content, and only what they have seen', async () => {
    const transport = signIn()
    const knowledge = createKnowledgeClient(transport)
    const classifications = createClassificationClient(transport)
    const folder = await knowledge.createFolderPath('engineering', 'Calls')
    // The hash stands for the content as it is before the move, so it has to be fetched first and
    // handed on with the move.
    const { manifestHash } = await classifications.preflightKnowledgeClassification(DOCUMENT)
    const options = { classification: 'internal', operationId: 'op-1' } as const
    const moved = await knowledge.movePath(DOCUMENT, folder, {
      ...options,
      classificationManifestHash: manifestHash ?? undefined,
    })
    // The destination given was only the folder; the answer names the full new path, with the file
    // name kept.
    expect(moved).toMatchObject({
      sourcePath: DOCUMENT,
      destinationPath: `${folder}/Supplier call.md`,
    })
    const stale = { classificationManifestHash: 'of another day' }
    await expect(
      knowledge.copyPath(moved.destinationPath, 'engineering', stale),
    ).rejects.toMatchObject({ httpStatus: 409 })
    // Without a hash the copy goes through. It keeps its name because the move has emptied that
    // place.
    await knowledge.copyPath(moved.destinationPath, 'engineering/Notes')
    const names = async (path: string) =>
      (await knowledge.getKnowledgeTree(path)).map(({ name }) => name)
    // Exact lists show both halves: the moved document is in the new folder, and the old one holds
    // just the copy.
    expect([await names(folder), await names('engineering/Notes')]).toEqual([
      ['Supplier call.md'],
      ['Supplier call.md'],
    ])
  })

  it('people find a document by its words', async () => {
    const { searchStatus, results } = await createKnowledgeClient(signIn()).searchKnowledge(
      'strain relief insert',
      { limit: 3, excludeTrash: true, companyWide: true },
    )
    expect(searchStatus).toBe('complete')
    // The search was company-wide, yet a document within the person's ordinary access is still
    // marked as such.
    expect(results[0]).toMatchObject({ path: DOCUMENT, accessSource: 'ordinary' })
  })

  it('an image of a document is stored once, however often it is sent', async () => {
    const transport = signIn()
    const knowledge = createKnowledgeClient(transport)
    const file = { name: "Lamp's (1).png", contentType: 'image/png', bytes: PNG }
    const image = await knowledge.uploadDocumentImage(DOCUMENT, file, 'key-1')
    // The same key and file must give the same `asset_id` and name, not a second image.
    expect(await knowledge.uploadDocumentImage(DOCUMENT, file, 'key-1')).toEqual(image)
    expect(image.name).toBe(file.name)

    const assets = createAssetClient(transport)
    const asset = await assets.fetchKnowledgeAssetBlobById(image.asset_id)
    expect(asset).toMatchObject({ contentType: 'image/png', accessSource: 'ordinary' })
    expect(new Uint8Array(await asset.blob.arrayBuffer())).toEqual(PNG)
    // Linking gives the other document an asset id of its own instead of sharing the first.
    const linked = await knowledge.linkDocumentImage('engineering/Lamp 2/Repair.md', image.asset_id)
    expect(linked.asset_id).not.toBe(image.asset_id)
    // A fresh key is used, since "key-1" already stands for the stored image. The pattern is tied
    // to the end only, which leaves room for text in front of the message.
    await expect(
      knowledge.uploadDocumentImage(DOCUMENT, { ...file, name: ' ' }, 'key-2'),
    ).rejects.toMatchObject({
      name: 'LoomwellHttpError',
      code: 'backend_error',
      message: expect.stringMatching(/Document image upload requires a file payload\.$/),
    })
  })

  it('a classification is set against what the person saw, and can be undone', async () => {
    const client = createClassificationClient(signIn())
    const { classification } = await client.getKnowledgeClassification(DOCUMENT)
    // An absent classification becomes null, the value that the client takes for "none seen".
    const seen = classification ?? null
    const { changed, operationId } = await client.setKnowledgeClassification(
      DOCUMENT,
      'public',
      seen,
    )
    expect(changed).toBe(true)
    // `seen` is out of date once the document is "public", so the deployment refuses the change
    // instead of overwriting it.
    await expect(client.setKnowledgeClassification(DOCUMENT, null, seen)).rejects.toMatchObject({
      httpStatus: 409,
    })
    await client.undoKnowledgeClassification(DOCUMENT, operationId ?? '')
    expect(await client.getKnowledgeClassification(DOCUMENT)).toMatchObject({
      classification: seen,
    })

    // The undo made `seen` true again, so the same value is accepted now. Clearing the
    // classification leaves the document as the one path that the preflight of the folder samples.
    await client.setKnowledgeClassification(DOCUMENT, null, seen)
    const { sample, manifestHash } = await client.preflightKnowledgeClassification('engineering')
    expect(sample.map(({ path }) => path)).toEqual([DOCUMENT])
    await client.bulkSetKnowledgeClassification('engineering', 'public', manifestHash ?? '')
    expect(await client.getKnowledgeClassification(DOCUMENT)).toMatchObject({
      classification: 'public',
    })
  })
})

const answer = { id: 's', name: 'Studio', code: 'studio', role: 'admin' }
const space = { ...answer, path: 'studio', members: [], audience: 'members' }

// Each row changes the minimal answer. Without a path the code serves as one; "public" is no known
// audience and counts as "members", "owner" is no known role and counts as "reader".
// `everyoneRole` is dropped for members only, and "admin" for everybody shrinks to "reader". A
// Space without a code is none at all.
it.each([
  [{ everyoneRole: 'writer' }, space],
  [
    { audience: 'public', role: 'owner' },
    { ...space, role: 'reader' },
  ],
  [{ audience: 'deployment' }, { ...space, audience: 'deployment', everyoneRole: 'reader' }],
  [
    { audience: 'deployment', everyoneRole: 'admin' },
    { ...space, audience: 'deployment', everyoneRole: 'reader' },
  ],
  [{ code: null }, null],
])('reads a Space with %j', (changes, expected) => {
  expect(normalizeKnowledgeFolder({ ...answer, ...changes })).toEqual(expected)
})

it('reads search results as far as the deployment describes them', () => {
  const wire = { node_id: 'n', path: 'a.md', title: 'A', snippet: '', rank: 1 }
  const result = { nodeId: 'n', path: 'a.md', title: 'A', snippet: '', rank: 1 }
  // The unknown status "failed" and the extra `trace` vanish, a null title becomes empty text, and
  // the row without a `node_id` is left out while its neighbours stay.
  expect(
    normalizeKnowledgeSearch({
      search_status: 'failed',
      results: [{ ...wire, updated_at: null, trace: 'x' }, { ...wire, title: null }, { path: 1 }],
    }),
  ).toEqual({
    results: [result, { ...result, title: '' }],
  })
  expect(normalizeKnowledgeSearch({})).toEqual({ results: [] })
})

// Both switches must be exactly `true`: the text "yes" does not count, nor does a list in place of
// the record, nor a missing answer.
it.each([
  [{ companyWideSearch: { supported: true, eligible: true } }, true],
  [{ companyWideSearch: { supported: true, eligible: 'yes' } }, false],
  [{ companyWideSearch: { supported: false, eligible: true } }, false],
  [{ companyWideSearch: [{ supported: true }] }, false],
  [undefined, false],
])('lets a person search the whole company where %j says so: %s', async (answer, isAllowed) => {
  const transport = { fetchLoomwellJson: () => Promise.resolve(answer) }
  const { signal } = new AbortController()
  expect(await maySearchEverywhere(transport, signal)).toBe(isAllowed)
})
