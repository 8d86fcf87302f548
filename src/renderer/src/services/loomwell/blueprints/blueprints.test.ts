/*
 * Tests the blueprint client, its parsers and its wording of failures, partly against a started
 * test deployment and partly against hand-built answers. In the flow tests, `openLibrary` signs a
 * person in, reads the status to learn the version, and hands back a repository, a blueprint's
 * detail and a selection that fits both. A test then goes from detail to review, preflight and
 * install, and looks into the deployment's own data to see what was really written. The remaining
 * tests vary one field, path or error at a time and check which of them are taken, refused or put
 * into words.
 */
import { uniqueId } from '@shared/ids/uniqueId'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock } from '@shared/testing/testClock'
import { systemClock } from '@shared/time/clock'
import { expect, it } from 'vitest'
import { connectAsPage, signInTo } from '../../session/testing/signIn'
import { InvalidAnswerError } from '../invalidAnswer'
import { LoomwellHttpError } from '../transport'
import { hasBlueprintChanged, isDestinationTaken, wordBlueprintFailure } from './blueprintFailures'
import { type BlueprintDetail, parseDetail, parsePage } from './blueprintRecords'
import { parseStatus, readBlueprintStatus } from './blueprintStatus'
import { createBlueprintRepository, createBlueprintsAdmin } from './blueprintsClient'
import { parseReviewContent } from './reviewContent'

/**
 * Never aborted, as the controller is not kept. It only fills the parameter that the client's
 * methods ask for.
 */
const { signal } = new AbortController()

async function openLibrary(blueprints: 'skills' | 'documents') {
  const deployment = await startDeployment({ blueprints })
  const { person, session } = signInTo(deployment)
  const transport = connectAsPage(session)
  // The version comes from the deployment's status and not from the argument, so paths, parsers
  // and the selection below follow what the deployment itself reports.
  const { version } = await readBlueprintStatus(transport, systemClock, signal)
  const repository = createBlueprintRepository(transport, systemClock, version)
  const detail = await repository.detail('customer-interviews', signal)
  // Generation and digest are copied from the detail, which ties the selection to the very package
  // that was read. Only version 1 lets a person name the folder and the skills, so the other
  // version gets neither field.
  const selection = {
    operation_id: uniqueId(),
    blueprint_generation: detail.blueprint_generation,
    package_sha256: detail.package_sha256,
    target_space: 'brand',
    classification: null,
    ...(version === 1
      ? {
          document_folder_name: 'Talks',
          skills: [{ package_path: 'skills/plan-interview', destination_name: 'Ask' }],
        }
      : {}),
  }
  // Looks into the deployment's data without going through the client. The result is undefined as
  // long as nothing stands at the path.
  const contentOf = (path: string) => deployment.data.knowledge.find(path, person)?.content
  return { contentOf, deployment, detail, repository, selection }
}

// Each row gives the offer, the file's path in the package, its path once installed, and the
// folder that its text must then mention. In the second row the names from the selection show:
// "plan-interview" arrives as "Ask", and the documents go to "Talks".
it.each([
  ['skills', 'plan-interview/SKILL.md', 'brand/Skills/plan-interview/SKILL.md', 'brand/Interviews'],
  ['documents', 'skills/plan-interview/SKILL.md', 'brand/Skills/Ask/SKILL.md', 'brand/Talks'],
] as const)(
  'installs, once, what was reviewed: %s',
  async (offer, source, installed, documents) => {
    const { contentOf, detail, repository, selection } = await openLibrary(offer)
    const files = await repository.reviewContent(detail, signal)
    // The order counts as well as the names, because `parseReviewContent` pairs contents with
    // listed files by position.
    expect(files.map(({ path }) => path)).toEqual(detail.files.map(({ path }) => path))
    const reviewed = files.find(({ path }) => path === source)

    const { manifest_hash } = await repository.preflight(detail.slug, selection, signal)
    // A preflight only plans, so the file may not be there yet.
    expect(contentOf(installed)).toBeUndefined()
    // Both calls send the same `operation_id` and hash. The first carries the plan out, and the
    // second must be answered as a replay.
    const install = () => repository.install(detail.slug, selection, manifest_hash, signal)
    expect(await install()).toMatchObject({ replayed: false })
    expect(contentOf(installed)).toContain(documents)
    // Only the first four lines are compared, while the folder's path is looked for in the whole
    // text. If the reviewed file were missing or a picture, the expected value would be `false`,
    // which no list of lines equals.
    expect(contentOf(installed)?.split('\n', 4)).toEqual(
      reviewed?.kind === 'text' && reviewed.text.split('\n', 4),
    )
    expect(await install()).toMatchObject({ replayed: true })
  },
)

it('finds blueprints by category and words, page by page', async () => {
  const { deployment, repository } = await openLibrary('skills')
  // The client asks for up to 50 items, but the deployment now cuts its pages to one, so a second
  // blueprint can only be reached with a cursor.
  deployment.data.blueprints.pageSize = 1
  // `list` hands the words on as they are, so the doubled blank must not keep the blueprint from
  // being found.
  const found = { category: 'sales', query: 'ask  for' }
  // With one item to a page, a null cursor also proves that nothing else matched.
  expect(await repository.list(found, signal)).toMatchObject({
    items: [{ slug: 'press-folder' }],
    next_cursor: null,
  })
  const { next_cursor } = await repository.list({}, signal)
  const { items } = await repository.list({ cursor: next_cursor }, signal)
  expect(items).toMatchObject([{ slug: 'first-thirty-days' }])
})

it('shows no file whose bytes are not those of the package', async () => {
  const { deployment, detail, repository } = await openLibrary('skills')
  // One damaged file is enough to have the whole package refused, since a review yields all files
  // or none.
  deployment.data.blueprints.damaged = 'find-patterns/wall.png'
  await expect(repository.reviewContent(detail, signal)).rejects.toThrow(InvalidAnswerError)
})

it('installs nothing once the blueprint or its destination has changed', async () => {
  const { contentOf, deployment, detail, repository, selection } = await openLibrary('skills')
  const { blueprints, knowledge, people } = deployment.data
  const { manifest_hash } = await repository.preflight(detail.slug, selection, signal)
  // Turns the rejection into a value that the two predicates can look at. Each call sends the same
  // selection and hash again, as if the person had pressed the button once more after the
  // preflight.
  const refusal = () =>
    repository.install(detail.slug, selection, manifest_hash, signal).catch((failure) => failure)

  const [maria] = people
  // The folder is made after the preflight, so the plan was sound when its hash was given out. A
  // folder without any file in it already counts as taken.
  if (maria) knowledge.ensureFolder('brand/Skills/plan-interview', maria)
  expect(isDestinationTaken(await refusal())).toBe(true)
  // The folder is still in the way here, yet the refusal now names the changed blueprint: that
  // reason goes before the taken destination.
  blueprints.publish(blueprints.find(detail.slug))
  expect(hasBlueprintChanged(await refusal())).toBe(true)
  // The detail still carries the old generation and digest, so a review is refused just as an
  // installation is.
  const reviewing = repository.reviewContent(detail, signal).catch((failure) => failure)
  expect(hasBlueprintChanged(await reviewing)).toBe(true)
  expect(contentOf('brand/Skills/plan-interview/SKILL.md')).toBeUndefined()
})

/**
 * `btoa` reads each character as one byte, which suits the plain letters used here: "Hi" becomes
 * "SGk=".
 */
const encode = (bytes: string) => btoa(bytes)
/**
 * Worked out with another tool, so a mistake in the hashing under test cannot confirm itself.
 */
const DIGESTS: Record<string, string> = {
  // printf 'Hi' | sha256sum, and so on
  Hi: '3639efcd08abb273b1619e82e78c29a7df02c1051b1820e99fc395dcaa3326b8',
  '': 'e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855',
}

// The second column changes the file in the detail and the answer alike, the third only in the
// answer. Two bytes need four characters of Base64: "SGk" fails by its length, "SGk " has the
// length but a forbidden character, and "Ho" gets as far as the digest. The last two rows agree in
// every field and fail by their content type alone.
it.each([
  ['as it is', {}, { content_base64: encode('Hi') }, true],
  ['without a byte', { size_bytes: 0, sha256: DIGESTS[''] }, { content_base64: '' }, true],
  ['without its padding', {}, { content_base64: 'SGk' }, false],
  ['with a blank in its place', {}, { content_base64: 'SGk ' }, false],
  ['with another text', {}, { content_base64: encode('Ho') }, false],
  ['under another name', {}, { content_base64: encode('Hi'), path: 'b/SKILL.md' }, false],
  ['as plain text', { content_type: 'text/plain' }, { content_base64: encode('Hi') }, false],
  [
    'as a picture that runs scripts',
    { kind: 'image', content_type: 'image/svg+xml' },
    { content_base64: encode('Hi') },
    false,
  ],
] as const)('takes the contents of a file %s', async (_, listed, sent, isTaken) => {
  const file = {
    path: 'a/SKILL.md',
    kind: 'text',
    content_type: 'text/markdown',
    size_bytes: 2,
    sha256: DIGESTS['Hi'],
    ...listed,
  }
  const record = { blueprint_generation: '1', package_sha256: '0' }
  // The cast is needed because only the fields that `parseReviewContent` reads are filled in.
  const detail = { ...record, files: [file] } as unknown as BlueprintDetail
  const answer = { ...record, files: [{ ...file, ...sent }] }
  const reading = parseReviewContent(answer, detail)
  if (isTaken) await expect(reading).resolves.toHaveLength(1)
  else await expect(reading).rejects.toThrow(InvalidAnswerError)
})

/**
 * Builds a package with a single skill in which only the paths and the skill's name vary, so a
 * refusal below comes from the layout.
 */
const skillPackage = (paths: string[], name = 'plan') => ({
  slug: 'x',
  title: 'X',
  category: { slug: 'c', name: 'C' },
  blueprint_generation: '1',
  package_sha256: '0'.repeat(64),
  package_size_bytes: 1,
  counts: { skills: 1, documents: 0, images: 0 },
  skills: [{ package_path: name, name }],
  files: paths.map((path) => ({
    path,
    kind: 'text',
    content_type: 'text/markdown',
    size_bytes: 1,
    sha256: '0'.repeat(64),
  })),
})

// The list of versions names those that take the package. Version 1 accepts layouts that version 2
// refuses, but neither lets files collide: "plan/a" cannot be a file while "plan/a/b.md" needs it
// as a folder.
it.each<[what: string, paths: string[], versions: number[], name?: string]>([
  ['a skill with a file beside its instructions', ['plan/SKILL.md', 'plan/a/b.md'], [1, 2]],
  ['a folder without instructions', ['plan/a/SKILL.md'], [1]],
  ['a file outside the folders', ['plan/SKILL.md', 'README.md'], [1]],
  ['a folder that no skill names', ['plan/SKILL.md', 'other/SKILL.md'], [1]],
  ['a way out of the folder', ['plan/SKILL.md', 'plan/../x.md'], [1]],
  ['thousands of folders in each other', ['plan/SKILL.md', `plan/${'a/'.repeat(5000)}x.md`], []],
  ['a folder with a name of its own meaning', ['skills/SKILL.md'], [1], 'skills'],
  ['two files in one place', ['plan/SKILL.md', 'plan/SKILL.md'], []],
  ['a file where another needs a folder', ['plan/SKILL.md', 'plan/a', 'plan/a/b.md'], []],
])('knows what is %s', (_, paths, versions, name) => {
  const detail = skillPackage(paths, name)
  // Any error counts as a refusal, whatever its kind or message.
  const isTaken = (version: 1 | 2) => {
    try {
      return parseDetail(detail, version).files.length > 0
    } catch {
      return false
    }
  }
  expect(([1, 2] as const).filter(isTaken)).toEqual(versions)
})

it('leaves out of the list only what it cannot read', () => {
  const item = skillPackage([])
  // Differs from the good item only in its slug and in a digest written in capitals, which is
  // enough to make it unreadable.
  const odd = { ...item, slug: 'odd', package_sha256: 'F'.repeat(64) }
  const list = (...items: object[]) =>
    parsePage(
      {
        protocol_version: 2,
        capabilities: ['catalogue_v2', 'canonical_package_v2'],
        categories: [item.category, { ...item.category, display_order: null }],
        items,
      },
      2,
    )
  // The category whose `display_order` is null is dropped as well, since the expected list has
  // exactly one.
  expect(list(odd, item)).toMatchObject({ categories: [item.category], items: [{ slug: 'x' }] })
  expect(list().items).toEqual([])
  // An empty list is a valid answer, but a list of which nothing could be read is an error.
  // Otherwise it would look as if there were no blueprints.
  expect(() => list(odd)).toThrow(InvalidAnswerError)
})

it('installs nothing from a deployment that cannot show the files', () => {
  const status = {
    installed: true,
    enabled: true,
    configured: true,
    reachable: true,
    loomwell_scaffold_v1: true,
    state: 'available',
  }
  expect(parseStatus(status)).toMatchObject({ version: 1, showsFiles: false })
  expect(parseStatus({ ...status, review_content_v1: true })).toMatchObject({ showsFiles: true })
  // A status that names protocol 2 without the rest of what that needs is refused, and does not
  // fall back to version 1.
  expect(() => parseStatus({ ...status, repository_protocol_version: 2 })).toThrow()
})

it('connects the deployment to its repository, and takes it away again', async () => {
  const ADMINISTRATOR = 3
  const transport = connectAsPage(signInTo(await startDeployment(), ADMINISTRATOR).session)
  const admin = createBlueprintsAdmin(transport)
  // Asks anew on each call, so it shows what the library sees after each step of the
  // administrator.
  const state = async () => (await readBlueprintStatus(transport, systemClock, signal)).state

  await admin.remove()
  expect([await state(), await admin.status()]).toMatchObject([
    'not_installed',
    { installed: false, configured: false },
  ])
  // A wrong key does not make the call fail. It only shows in the state that is read afterwards.
  await admin.install('wrong')
  expect(await state()).toBe('authorization_required')
  expect(await admin.replaceKey('right')).toMatchObject({ configured: true, enabled: true })
  expect(await state()).toBe('available')
  await admin.setEnabled(false)
  expect(await state()).toBe('disabled')
})

it('gives up after 15 seconds without an answer', async () => {
  const clock = createTestClock()
  const never = { fetchLoomwellJson: () => new Promise<never>(() => undefined) }
  // The handler is attached before the clock moves, so the rejection is already caught when the
  // time runs out.
  const reading = readBlueprintStatus(never, clock, signal).catch(wordBlueprintFailure)
  await clock.advance(15_000)
  expect(await reading).toBe('Blueprint loading took too long. Retry to try again.')
})

const answered = (httpStatus: number, code: string, message: string) =>
  new LoomwellHttpError(`${code}: ${message}`, code, httpStatus)

// Three rows share neither code nor wording although two of them have status 403, so the code
// matters too. The patterns that end in `$` also prove that the code in front of the message is
// not shown. `TypeError` is what `fetch` throws without a connection, `SyntaxError` what parsing
// broken JSON throws.
it.each([
  [answered(403, 'unauthorized', 'No'), /^Blueprint Repository authorization failed\./],
  [answered(403, 'space_not_writable', 'You only read this Space'), /^You only read this Space$/],
  [answered(404, 'not_found', 'No'), /^Blueprints are not available on this Deployment\.$/],
  [answered(502, 'backend_error', 'No'), /^Blueprint Repository could not be reached\./],
  [answered(422, 'validation_failed', 'No name'), /^Validation error: No name$/],
  [new TypeError('Failed to fetch'), /^Blueprint Repository could not be reached\./],
  [new SyntaxError('Unexpected token'), /^Blueprint Repository returned malformed data\./],
])('words %s', (failure, wording) => {
  expect(wordBlueprintFailure(failure)).toMatch(wording)
})
