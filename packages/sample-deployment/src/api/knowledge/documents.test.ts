/*
 * Checks over the API how documents are merged, parked, refused and opened through a quote. Each
 * test gets its own deployment, in which a text of three paragraphs has just been written. The
 * revision of that text is shared through a variable and is the default base of write, so two
 * writes in a row within a test both start from the same state.
 */
import { beforeEach, afterEach, expect, test } from 'vitest'
import { createSampleDeployment, type SampleDeployment } from '../../index.ts'
import { caller, colleague } from '../../testing/caller.ts'

const DOCUMENT = '/knowledge/documents/engineering/Notes/Supplier call.md'

interface Written {
  status: string
  revision: string
  content: string
}

let deployment: SampleDeployment
let revision: string

/**
 * The default is evaluated at each call, so it picks up the revision that beforeEach has just
 * stored.
 */
const write = (name: string, content: string, onRevision = revision) =>
  caller(deployment, name)<Written>('PUT', `${DOCUMENT}/update`, { content, revision: onRevision })

beforeEach(async () => {
  deployment = await createSampleDeployment()
  const known = await caller(deployment, 'ines')<Written>('GET', DOCUMENT)
  // The revision is passed explicitly because the shared variable is not yet set for this
  // deployment.
  const written = await write('ines', 'first\n\nsecond\n\nthird\n', known.body.revision)
  revision = written.body.revision
})
afterEach(() => deployment.close())

test('two people who write in different places both keep their words', async () => {
  await write('ines', 'FIRST\n\nsecond\n\nthird\n')
  // Maria's text still has the old first paragraph, but it is based on the starting revision, so
  // only her third paragraph counts as a change.
  const { body } = await write('maria', 'first\n\nsecond\n\nTHIRD\n')
  expect(body).toMatchObject({ status: 'committed', content: 'FIRST\n\nsecond\n\nTHIRD\n' })
})

test('words that cannot be merged are parked until somebody decides', async () => {
  const theirs = await write('ines', 'first\n\nsecond by Ines\n\nthird\n')
  const mine = await write('maria', 'first\n\nsecond by Maria\n\nthird\n')
  // The current revision is still the one Ines wrote, as a parked write does not touch the
  // document.
  expect(mine.body).toMatchObject({ status: 'conflict', current_revision: theirs.body.revision })

  const send = caller(deployment, 'maria')
  const { body } = await send<{ conflicts: { conflict_id: string; merged_content: string }[] }>(
    'GET',
    `${DOCUMENT}/conflicts`,
  )
  const [parked] = body.conflicts
  expect(parked?.merged_content).toContain('second by Maria')
  // The decision is based on the newest revision, so it is not held against Ines's words again.
  const resolved = await send('POST', `${DOCUMENT}/conflicts/${parked?.conflict_id}/resolve`, {
    content: 'first\n\nsecond by both\n\nthird\n',
    revision: theirs.body.revision,
  })
  expect(resolved.body).toMatchObject({ status: 'committed' })
})

test('a revision that was never here is refused as stale', async () => {
  expect(await write('maria', 'anything', 'from-another-deployment')).toMatchObject({
    status: 409,
    body: { code: 'stale_revision' },
  })
})

test('people without access find nothing', async () => {
  expect((await caller(deployment, 'admin')('GET', DOCUMENT)).status).toBe(404)
})

test('a quoted document opens for whoever has the quote, and no other one does', async () => {
  const { chats, knowledge } = deployment.data
  const path = 'engineering/Notes/Supplier call.md'
  const { id } = knowledge.open(path, colleague(deployment, 'ines')).node
  const conversation = chats.start({ title: 'Plugs' }, colleague(deployment, 'admin'))
  const citation = { type: 'loomwell_document' as const, index: 1, reference_id: 'a' }
  const document = { id, path, title: 'Supplier call' }
  chats.say(conversation, {
    role: 'assistant',
    content: '4,000 plugs a week.',
    citations: [{ ...citation, document }],
  })
  // The conversation belongs to admin and quotes one document. Its id is sent with each request,
  // also for documents that it does not quote.
  const open = async (name: string, path: string) =>
    (await caller(deployment, name)('GET', `${path}?citationConversationId=${conversation.id}`))
      .status
  expect(await open('admin', DOCUMENT)).toBe(200)
  expect(await open('admin', '/knowledge/documents/engineering/Launch/Launch plan.md')).toBe(404)
  expect(await open('tomas', '/knowledge/documents/people/Hiring/Mechanical engineer.md')).toBe(404)
})
