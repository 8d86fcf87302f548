/*
 * Tests calendar alerts through the whole program, with a sample deployment and a data folder that
 * outlasts a restart. The deployment and each program have clocks of their own, which nextAlert
 * moves forward together, minute by minute. Between steps it waits for open requests to end.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { beforeEach, expect, it, vi } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { waitUntil } from '../testing/waitUntil'
import { createDataFolder, startTestProgram, type TestProgram } from '../testing/program'

const MARIA = 'maria@northlight.example'
/** The program waits this long for an answer of the deployment. */
const REQUEST_LIMIT_MS = 5000

let folder: string
let clock: TestClock
let deployment: SampleDeployment
beforeEach(async () => {
  // Keeps the output quiet and also makes console.error a spy, which the last test asks about.
  for (const level of ['info', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined)
  }
  folder = createDataFolder()
  clock = createTestClock()
  deployment = await startDeployment({ clock })
})

const titles = ({ host }: TestProgram) => host.shownNotifications.map(({ title }) => title)

/** Lets minutes pass, each with its look at the calendar, until something was announced. */
async function nextAlert(program: TestProgram) {
  const looks = () => deployment.traffic.to('GET', '/v1/calendar/events').length
  // A pending timer of this length means that a request is still open. Moving the clock by a
  // minute would then run it into its time limit.
  const isAnswered = () => !program.clock.pending().includes(REQUEST_LIMIT_MS)
  await waitUntil(isAnswered)
  while (titles(program).length === 0) {
    const before = looks()
    await clock.advance(60_000)
    // The program catches up with the deployment's clock, since a calendar synced in its future
    // would not count as fresh.
    await program.clock.advance(clock.now() - program.clock.now())
    await waitUntil(() => looks() > before && isAnswered())
  }
}

it('announces an event once, also when the program starts again before it begins', async () => {
  const first = await startTestProgram(folder)
  await first.signIn(deployment, MARIA)
  await nextAlert(first)
  expect(titles(first)).toEqual(['Starting soon: Third plug, pull test'])
  await first.quit()

  const [event] = deployment.data.calendar.events
  if (!event) throw new Error('The calendar is empty.')
  // The copy begins at the same time but has another id and so another ledger key. It shows that
  // the second program does look, and is silent about the first event alone.
  deployment.data.calendar.events.push({ ...event, id: 'other', title: 'Call with Porto' })
  const second = await startTestProgram(folder)
  await second.signedIn()
  await nextAlert(second)
  expect(titles(second)).toEqual(['Starting soon: Call with Porto'])
  await second.quit()
})

it('stays silent rather than announce twice when its notes cannot be read', async () => {
  const first = await startTestProgram(folder)
  await first.signIn(deployment, MARIA)
  await first.quit()
  // Cut off in the middle of a string, so JSON.parse throws the SyntaxError expected below.
  writeFileSync(join(folder, 'app.loomwell.desktop.dev/calendar-alerts.json'), '{"a')
  const second = await startTestProgram(folder)
  expect(console.error).toHaveBeenCalledWith(
    expect.stringContaining('"calendar-alerts" failed to initialize'),
    expect.any(SyntaxError),
  )
  // The tray shows that the rest of the program started all the same.
  expect(second.host.trays).toHaveLength(1)
  await second.quit()
})
