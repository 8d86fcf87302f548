import { cp, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { createSampleDeployment } from '@loomwell/sample-deployment'
import { openAlertLedger } from '@main/calendarAlerts/alertLedger'
import { createStartedClaims } from '@main/oauth/startedClaims'
import { createTestClock } from '@shared/testing/testClock'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createUser } from './runProgram'

/**
 * What the program keeps for a person, as a version has left it in full use. Installed programs update themselves and
 * can return to the version before, so each has to find all of it. Whoever changes a format adds to this folder and
 * takes nothing away.
 *
 * To add something, use it in the program that `npm start` opens, and copy it from `~/.config/app.loomwell.desktop.dev`.
 * Put the address and the ids below in place of yours, and look for it in the test. What is encrypted opens with the
 * `development-key` there.
 */
const STORED = fileURLToPath(new URL('storedFiles', import.meta.url))
const ADDRESS = 'https://loomwell.example.com'
const MARIA = 'e5fb2c14-857e-5a70-a0eb-62e798cff768'
const NORTHLIGHT = '1a91ca1d-60c8-41bb-9b3b-2c9171d77861'
const DOCUMENT = 'engineering/Launch/Open points.md'

async function startDeployment() {
  const signIn = { id: 'one', user_id: MARIA, refresh_token: 'Maria is signed in', started_at: '' }
  const deployment = await createSampleDeployment({
    signIns: { load: () => [signIn], save: () => undefined },
  })
  onTestFinished(deployment.close)
  const { knowledge, people } = deployment.data
  const maria = people.find(({ id }) => id === MARIA)
  if (!maria) throw new Error('Maria does not work here.')
  const { node } = knowledge.open(DOCUMENT, maria)
  knowledge.commit(node, '# Open points\n', { id: MARIA, label: 'Maria' })
  return { origin: deployment.origin, document: node }
}

/** The program with the stored files, and its deployment at the address that they name. */
async function runWithStoredFiles(origin: string) {
  // The key lies beside what it opens, and not in a keychain of this desktop.
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', 'unix:path=/nowhere')
  onTestFinished(() => void vi.unstubAllEnvs())
  const user = await createUser()
  onTestFinished(user.close)
  await cp(STORED, user.dataDirectory, { recursive: true })
  for (const name of await readdir(STORED)) {
    if (!name.endsWith('.json')) continue
    const text = await readFile(join(STORED, name), 'utf8')
    await writeFile(join(user.dataDirectory, name), text.replaceAll(ADDRESS, origin))
  }
  return { ...(await user.run()), dataDirectory: user.dataDirectory }
}

it('finds everything that another version has stored', async () => {
  const { origin, document } = await startDeployment()
  const { page, pages, dataDirectory } = await runWithStoredFiles(origin)
  const ask = (question: string) => page.evaluate(`loomwell.${question}`)
  const open = (path: string) => page.evaluate(`void (location.hash = '${path}')`)
  const press = (name: string | RegExp) => page.getByRole('button', { name }).first().click()
  const see = (text: string) => page.getByText(text, { exact: true }).first().waitFor()
  const sizeOf = (window = page) => window.evaluate('[outerWidth, outerHeight]')

  // What was being written
  const composer = page.getByRole('textbox', { name: 'Ask Loomwell' })
  await expect.poll(() => composer.inputValue()).toBe('Compare these prices')
  await page.locator('.attachment-chip--ready', { hasText: 'Prices.txt' }).waitFor()
  await press('What other lamps promise')
  await expect.poll(() => composer.inputValue()).toBe('On its way when the program ended')
  await open('/workflows')
  await page.getByRole('link', { name: 'Welcome new resellers', exact: true }).click()
  await page.getByRole('button', { name: 'Select Read it aloud' }).waitFor()
  await open('/agents')
  await press(/^Editor /)
  await press(/^Edit$/)
  await expect.poll(() => page.getByLabel('Description').inputValue()).toBe('Half a thought')
  await page.keyboard.press('Escape')
  await page.keyboard.press('Control+k')
  await see('Recent')
  await see(DOCUMENT)
  await page.keyboard.press('Enter')
  await expect.poll(() => document.content).toBe('# Open points\n\nWritten on a train\n')

  // Recordings
  await open('/recordings')
  await see('Interview')
  await see('2 min')
  await press(/^Samples and budget/)
  await see('The budget is ready.')
  await see('Send the samples')
  await press('Play')
  await page.getByRole('tab', { name: 'Transcript' }).click()
  await see('we will send the samples on thursday')
  expect(await ask('meetings.list()')).toMatchObject([{}, { summary: { status: 'ready' } }])

  // Settings
  expect(await ask('meetings.getSettings()')).toEqual({
    audioRetentionDays: 36500,
    keepAudio: false,
    detectionEnabled: true,
    automaticSummaries: false,
    summaryBackendInstanceId: NORTHLIGHT,
  })
  expect(await ask('speech.getState()')).toMatchObject({ inputDevice: 'mic' })
  expect(await page.evaluate(`localStorage['loomwell.speech.dictation.enabled.v1']`)).toBe('true')
  expect(await ask('localBridge.listShortcuts()')).toMatchObject([
    { name: 'Prices', path: '/home/maria/Prices' },
  ])
  await press('Switch deployment')
  await page.getByRole('menuitem', { name: 'Other team' }).waitFor()
  await page.keyboard.press('Escape')
  expect(await sizeOf()).toEqual([1200, 800])
  await ask(`documentWindow.open('${DOCUMENT}')`)
  await expect.poll(() => sizeOf(pages().at(-1))).toEqual([900, 700])

  // What nobody sees. A file that cannot be understood gets another name.
  expect(await readdir(dataDirectory)).toEqual(expect.arrayContaining(await readdir(STORED)))
  const start = 1_799_000_000_000
  const event = JSON.stringify([NORTHLIGHT, `${ADDRESS}/v1`, MARIA, 'work', 'launch', start])
  expect(openAlertLedger(join(STORED, 'calendar-alerts.json')).has(event)).toBe(true)
  const clock = createTestClock(start)
  const claims = createStartedClaims({ path: join(STORED, 'started-claims.json'), clock })
  expect(claims.ownerOf('claim')).toMatchObject({ instanceId: NORTHLIGHT, userId: MARIA })
})
