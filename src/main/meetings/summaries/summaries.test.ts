import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { SampleDeployment } from '@loomwell/sample-deployment'
import type { RecordingSummaryState } from '@shared/bridge'
import { startDeployment } from '@shared/testing/startDeployment'
import { beforeEach, expect, it, vi } from 'vitest'
import { waitUntil } from '../../testing/waitUntil'
import { createTestMeetings, type TestMeetings } from '../testing/testMeetings'

const ID = '20260105-080000-abcdef'
const MARIA = 'maria@northlight.example'
const SAID =
  '[00:00:01] me: The plug passed the pull test twice today.\n[00:00:09] them: Ines will send the certificate on Friday.\n'
const SUMMARIES = '/v1/recording-summaries'

let test: TestMeetings
let deployment: SampleDeployment
let instanceId: string
let stopSummaries: () => void

beforeEach(async () => {
  for (const each of ['log', 'info', 'warn', 'error'] as const)
    vi.spyOn(console, each).mockReturnValue()
  test = createTestMeetings()
  deployment = await startDeployment({ clock: test.clock })
  instanceId = await test.instances.signIn(deployment, MARIA)
  stopSummaries = test.summaries.start()
})

const state = () => test.ask<RecordingSummaryState>('meetings:get-summary-state', ID)
const posts = () => deployment.traffic.to('POST', SUMMARIES)

/** Lets time pass until the summary has this state. */
const reaches = (status: RecordingSummaryState['status']) =>
  waitUntil(async () => {
    await test.clock.advance(1000)
    return (await state()).status === status
  })

/** A recording whose transcript has just been made. */
async function transcribe(transcript = SAID) {
  test.leave({ id: ID }, transcript)
  await test.ask('meetings:retranscribe', ID)
}

it('brings summary, title and action points, which can be ticked', async () => {
  await transcribe()
  await reaches('ready')
  expect(await test.ask('meetings:read-summary', ID)).toContain('The plug passed')
  const points = '- [ ] Ines will send the certificate on Friday.'
  expect(await test.ask('meetings:read-action-points', ID)).toBe(points)
  const ticked = await test.ask('meetings:set-action-point-checked', ID, 0, true)
  expect(ticked).toBe(points.replace('[ ]', '[x]'))
  await expect(test.ask('meetings:set-action-point-checked', ID, 1, true)).rejects.toThrow(
    'was not found',
  )
  expect(posts()).toHaveLength(1)
})

it('asks about a request whose answer was lost, and never sends it twice', async () => {
  deployment.faults.add({ method: 'POST', path: SUMMARIES, cut: 'answer' })
  await transcribe()
  await reaches('ready')
  expect(posts()).toHaveLength(1)
})

it('does not wait for the summary of a deployment that makes none', async () => {
  const answer = { status: 405 }
  deployment.faults.add({ path: /recording-summaries/, answer, times: Infinity })
  await transcribe()
  await reaches('failed')
  expect(await state()).toMatchObject({ message: expect.stringContaining('not supported') })
})

it('asks nothing about a request that is still on its way', async () => {
  deployment.faults.add({ method: 'POST', path: SUMMARIES, delayMs: 20_000 })
  await transcribe()
  await waitUntil(() => posts().length)
  await test.instances.sessions.retrySessionNow(instanceId)
  expect(deployment.traffic.requests.filter(({ path }) => path.includes('/attempts/'))).toEqual([])
  await reaches('ready')
  expect(posts()).toHaveLength(1)
})

it('sends the same request again when there was no connection', async () => {
  const { baseUrl } = test.instances.roster.instances[0] ?? { baseUrl: '' }
  const gone = await startDeployment()
  await gone.close()
  test.instances.roster.update(instanceId, { baseUrl: `${gone.origin}/v1` })
  await transcribe()
  await waitUntil(async () => (await state()).message?.includes('waiting'))
  expect(test.read('meeting-summary-journal.json')).not.toContain('postIssued')
  test.instances.roster.update(instanceId, { baseUrl })
  await reaches('ready')
  expect(posts()).toHaveLength(1)
})

it('goes on when the person has signed out and in again', async () => {
  await transcribe()
  await waitUntil(() => posts().length)
  await test.instances.rosterActions.signOut(instanceId)
  await test.clock.advance(5000)
  expect(await state()).toMatchObject({
    status: 'blocked',
    message: expect.stringMatching(/Sign in/),
  })
  const again = await test.instances.signIn(deployment, MARIA)
  expect(again).not.toBe(instanceId)
  await reaches('ready')
  const { summaryBackendInstanceId } =
    await test.ask<Record<string, unknown>>('meetings:get-settings')
  expect(summaryBackendInstanceId).toBe(again)
})

it.each(['during', 'after'])(
  'keeps a transcript for the person whose meeting it was, whoever signs in %s it',
  async (moment) => {
    const { rosterActions, signIn } = test.instances
    test.engine.answers['stop-meeting-recording'] = ({ recordingId = '' }) => {
      test.leave({ ...meeting, id: recordingId }, SAID)
      return { transcriptEmpty: false, pendingTranscription: false }
    }
    await test.ask('meetings:start')
    const meeting = await test.recording()
    const summary = async () => (await test.recording()).summary
    await test.clock.advance(60_000)
    await rosterActions.clearRefreshToken()
    if (moment === 'during') await signIn(deployment, 'ines@northlight.example')
    await test.ask('meetings:stop')
    if (moment === 'after') await signIn(deployment, 'ines@northlight.example')
    await test.clock.advance(5000)
    expect(await summary()).toMatchObject({
      status: 'blocked',
      message: expect.stringContaining('different user'),
    })
    await rosterActions.clearRefreshToken()
    await signIn(deployment, MARIA)
    await waitUntil(async () => {
      await test.clock.advance(1000)
      return (await summary()).status === 'ready'
    })
    expect(posts()).toHaveLength(1)
  },
)

it.each([
  ['never heard of it', false],
  ['was at work on it', true],
])(
  'hands a transcript to another deployment only when told to: the first %s',
  async (_, isSent) => {
    if (isSent) {
      await transcribe()
      await waitUntil(() => posts().length)
    }
    const other = await startDeployment({ clock: test.clock })
    await test.instances.rosterActions.signOut(instanceId)
    const otherId = await test.instances.signIn(other, MARIA)
    if (!isSent) await transcribe()
    await test.clock.advance(5000)
    expect(await state()).toMatchObject({ status: 'blocked' })
    await test.ask('meetings:set-settings', { summaryBackendInstanceId: otherId })
    await reaches('ready')
    expect(other.traffic.to('POST', SUMMARIES)).toHaveLength(1)
  },
)

it('forgets a deleted recording on its deployment as soon as that can be asked', async () => {
  await transcribe()
  await reaches('ready')
  deployment.faults.add({ method: 'DELETE', path: /recording-summaries/, answer: { status: 503 } })
  await test.ask('meetings:delete', ID)
  const journal = test.read('meeting-summary-journal.json')
  expect(journal).toContain(ID)
  expect(journal).not.toContain('pull test')

  // The program ended before the folder was gone.
  test.leave({ id: ID }, SAID)
  stopSummaries()
  const next = createTestMeetings(test)
  next.summaries.start()
  await waitUntil(() => !next.read('meeting-summary-journal.json').includes(ID))
  await waitUntil(() => !existsSync(join(test.folder, 'recordings', ID)))
})

it('sends no transcript of a recording that was deleted while it was transcribed', async () => {
  test.leave({ id: ID }, SAID)
  let finish = (_result: object) => {}
  test.engine.answers['retranscribe-meeting-recording'] = () =>
    new Promise((resolve) => {
      finish = resolve
    })
  const transcribed = test.ask('meetings:retranscribe', ID)
  await waitUntil(() => test.engine.requests.includes('retranscribe-meeting-recording'))
  const removed = test.ask('meetings:delete', ID)
  await test.clock.advance(0)
  finish({ transcriptEmpty: false })
  await Promise.all([transcribed, removed])
  expect(existsSync(join(test.folder, 'recordings', ID))).toBe(false)
  expect(posts()).toEqual([])
})

it('brings back nothing that was being deleted when the program ended', async () => {
  test.leave({ id: ID }, SAID)
  test.engine.answers['retranscribe-meeting-recording'] = () => new Promise(() => {})
  void test.ask('meetings:retranscribe', ID)
  await waitUntil(() => test.engine.requests.includes('retranscribe-meeting-recording'))
  void test.ask('meetings:delete', ID)
  await test.clock.advance(0)
  stopSummaries()
  const next = createTestMeetings(test)
  next.summaries.start()
  await waitUntil(() => !existsSync(join(test.folder, 'recordings', ID)))
})

it('lets a request end before it has its summary deleted', async () => {
  deployment.faults.add({ method: 'POST', path: SUMMARIES, delayMs: 4000 })
  await transcribe()
  await waitUntil(() => posts().length)
  const removal = test.ask('meetings:delete', ID)
  await waitUntil(async () => {
    await test.clock.advance(500)
    return !test.read('meeting-summary-journal.json').includes(ID)
  })
  await removal
  // Two clean-ups may run at once: whichever asks last learns that the summary is gone.
  await waitUntil(() => deployment.traffic.requests.at(-1)?.status === 404)
  expect(existsSync(join(test.folder, 'recordings', ID))).toBe(false)
})

it('says why it cannot try again while summaries are off, and does so once they are on', async () => {
  deployment.faults.add({ method: 'POST', path: SUMMARIES, answer: { status: 422 } })
  await transcribe()
  await reaches('failed')
  await test.ask('meetings:set-settings', { automaticSummaries: false })
  await expect(test.ask('meetings:retry-summary', ID)).rejects.toThrow(
    'Automatic summaries are off',
  )
  await test.ask('meetings:set-settings', { automaticSummaries: true })
  await reaches('ready')
})

/** The program starts again and finds a journal that it cannot read. */
function damageJournal() {
  stopSummaries()
  writeFileSync(join(test.folder, 'meeting-summary-journal.json'), '{"recordings":')
  test = createTestMeetings(test)
  stopSummaries = test.summaries.start()
}

it('still shows a summary when the journal is damaged', async () => {
  await transcribe()
  await reaches('ready')
  damageJournal()
  expect(await state()).toMatchObject({ status: 'ready' })
})

it('takes a transcript that cannot be read for an error, and a damaged journal aside', async () => {
  mkdirSync(join(test.folder, 'recordings', ID, 'transcript.md'), { recursive: true })
  damageJournal()
  test.leave({ id: ID })
  await test.ask('meetings:retranscribe', ID)
  expect(await state()).toMatchObject({
    status: 'failed',
    message: 'The transcript of this Recording cannot be read.',
  })
  expect(posts()).toEqual([])
  expect(readdirSync(test.folder).join()).toMatch(/meeting-summary-journal\.damaged-\d+\.json/)
})
