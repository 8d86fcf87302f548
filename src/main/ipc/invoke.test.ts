/*
 * Drives a whole test program through its main window and its backend commands, with sample
 * deployments on the other side. The tests check which failures reach the page and in what form,
 * that tokens, files and links go only where they may, and that a changed profile reaches the
 * roster. Some look at the recorded traffic or host log too, because a rejected request alone does
 * not prove that nothing went out.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { TestWindow } from '@loomwell/desktop-host/testing'
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { LW_ERROR_MARKER, MACOS_PRIVACY_PANES } from '@shared/bridge'
import { beforeEach, expect, it, vi } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { createDataFolder, startTestProgram, type TestProgram } from '../testing/program'

const MARIA = 'maria@northlight.example'

let folder: string
let deployment: SampleDeployment
let program: TestProgram
let main: TestWindow
// Each test gets its own data folder, deployment and program, so it starts with no instance in the
// roster.
beforeEach(async () => {
  vi.spyOn(console, 'info').mockImplementation(() => undefined)
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  folder = createDataFolder()
  deployment = await startDeployment()
  program = await startTestProgram(folder)
  main = program.window()
})

// Each row holds a title, the answer that the deployment is made to give, and the exact envelope
// text. The text is compared as a string, so the order of the keys counts, and undefined fields
// are missing because JSON.stringify drops them. In the last row the message survives, but the
// detail with the rejected input does not.
it.each([
  [
    'a refusal with its status',
    { status: 404, body: { message: 'Not found' } },
    '{"code":"not_found","status":404,"message":"Not found"}',
  ],
  [
    'the runs that stand in the way',
    { status: 409, body: { code: 'active_runs', message: 'Busy', detail: { runs: ['r1'] } } },
    '{"code":"active_runs","status":409,"message":"Busy","detail":{"runs":["r1"]}}',
  ],
  [
    'that a web page has come in place of an answer',
    { status: 200, body: '<!doctype html>' },
    '{"code":"backend_error","status":200,"message":"Loomwell returned malformed JSON","detail":{"reason":"stray_page"}}',
  ],
  [
    'no other detail',
    { status: 422, body: { detail: [{ msg: 'Too long', input: 'secret' }] } },
    '{"code":"validation_failed","status":422,"message":"Too long"}',
  ],
])('passes on %s', async (_, answer, envelope) => {
  await main.request('instances:add', { baseUrl: deployment.origin })
  // Added only now, so that the deployment joins the roster while it still answers normally.
  deployment.faults.add({ answer })
  expect(await program.invoke('loomwell_auth_config')).toEqual({ [LW_ERROR_MARKER]: envelope })
})

it('leaves out the status of a deployment that cannot be reached', async () => {
  await main.request('instances:add', { baseUrl: deployment.origin })
  deployment.faults.add({ cut: 'request' })
  const answer = JSON.stringify(await program.invoke('loomwell_auth_config'))
  expect(answer).toContain('Loomwell request failed: ')
  // Without an answer there is no status, and the envelope has to omit the key altogether.
  expect(answer).not.toContain('status')
})

it('rejects what it does not know, and requests without a deployment', async () => {
  // The last two names exist on every plain object, so a careless lookup would find something
  // there. The first differs from a real command only in one capital letter.
  for (const name of ['loomwell_Auth_config', 'toString', '__proto__']) {
    await expect(program.invoke(name)).rejects.toThrow(`Unknown backend command: "${name}".`)
  }
  for (const name of ['loomwell_auth_config', 'loomwell_auth_google_desktop_login']) {
    await expect(program.invoke(name)).rejects.toThrow(
      'No active Instance. Sign in to a Deployment first.',
    )
  }
})

it('never sends a token to another deployment than its own', async () => {
  const other = await startDeployment()
  await program.signIn(deployment, MARIA)
  // Taken while the first deployment is active; once the second is added, this token is foreign to
  // the active one.
  const accessToken = (await program.roster()).activeAccessToken
  await main.request('instances:add', { baseUrl: other.origin })
  // Forgets the requests that adding caused, so that the empty list below speaks for the command
  // alone.
  other.traffic.clear()
  const fullName = 'Maria'
  await expect(
    program.invoke('loomwell_auth_update_current_user', { accessToken, fullName }),
  ).rejects.toThrow('This sign-in belongs to another Deployment.')
  expect(other.traffic.requests).toEqual([])
})

it('shows a changed profile in every window', async () => {
  await program.signIn(deployment, MARIA)
  const accessToken = (await program.roster()).activeAccessToken
  await program.invoke('loomwell_auth_update_current_user', { accessToken, fullName: 'Maria L.' })
  expect((await program.roster()).activeIdentity?.full_name).toBe('Maria L.')
})

it('sends a file from the disk only when a person gave it to the page', async () => {
  const filePath = join(folder, 'plan.pdf')
  writeFileSync(filePath, 'the plan')
  await program.signIn(deployment, MARIA)
  const accessToken = (await program.roster()).activeAccessToken
  const upload = () =>
    program.invoke('loomwell_chat_attachment_upload_direct', {
      accessToken,
      filePath,
      filename: 'plan.pdf',
    })
  // The file exists and both calls are the same, so only giveFile can account for the different
  // outcome.
  await expect(upload()).rejects.toThrow('Choose this file again to attach it.')
  main.giveFile(filePath)
  expect(await upload()).toMatchObject({ status: 'ready' })
})

it('opens only web links and the two privacy settings outside the program', async () => {
  const settings = MACOS_PRIVACY_PANES.inputMonitoring
  const opened = ['https://a.example/b', settings]
  for (const url of opened) await main.request('shell:openExternal', url)
  // Covers other schemes, an address without a scheme, an allowed link with one letter too many,
  // and a value that is no string.
  const refused = ['file:///etc/passwd', 'slack://open', 'a.example', `${settings}x`, null]
  for (const url of refused) {
    await expect(main.request('shell:openExternal', url)).rejects.toThrow()
  }
  // Checked after the refusals, so it also shows that none of those links reached the host.
  expect(program.host.log.of('links.open').flat()).toEqual(opened)
})
