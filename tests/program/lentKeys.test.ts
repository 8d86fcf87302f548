import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { afterAll, expect, it, vi } from 'vitest'
import { startSoundServer } from '../speech/soundServer'
import { HEARD, NOTES, person, switchDictationOn } from '../support/dictation'
import { eventually, TRANSCRIPTION_MS } from '../support/eventually'
import { startLendingDesktop } from '../support/lendingDesktop'
import { startWindowManager } from '../support/windowManager'
import { createUser } from './runProgram'

const endings: (() => unknown)[] = []
afterAll(async () => {
  for (const end of endings.reverse()) await end()
})

it('dictates with keys that a Wayland desktop lends, and has it ask only once', async () => {
  const desktop = await startLendingDesktop()
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', desktop.address)
  vi.stubEnv('WAYLAND_DISPLAY', 'wayland-0')
  vi.stubEnv('XDG_CURRENT_DESKTOP', 'GNOME')
  endings.push(() => vi.unstubAllEnvs(), desktop.stop)
  const sound = await startSoundServer()
  const user = await createUser()
  endings.push(sound.stop, user.close)
  endings.push((await startWindowManager()).stop)

  const program = await user.run()
  await switchDictationOn(program.page)
  const question = await program.findWindow('One more question')
  await question.getByRole('button', { name: 'Continue' }).click()
  const asked = ['Hold to dictate: CTRL+ALT+space', 'Allow remote interaction']
  await eventually(() => expect(desktop.questions).toEqual(asked))
  const permissions = await program.page.evaluate('loomwell.speech.checkInputPermissions()')
  expect(permissions).toMatchObject({ isWayland: false, lentKeys: ['Control', 'Alt', 'Space'] })
  await program.release()

  const profile = mkdtempSync(join(tmpdir(), 'editor-'))
  const browser = await chromium.launchPersistentContext(profile, {
    executablePath: process.env.LOOMWELL_BROWSER ?? '/usr/bin/chromium',
    headless: false,
    args: ['--ozone-platform=x11', '--app=data:text/html,<title>Editor</title><textarea>'],
  })
  endings.push(async () => {
    await browser.close()
    rmSync(profile, { recursive: true, force: true, maxRetries: 10 })
  })
  await eventually(() => person('search', '--name', '^Editor$', 'windowactivate', '--sync'))
  const field = browser.pages()[0]?.locator('textarea')
  await field?.focus()
  for (const letGo of Object.values(desktop.letGo)) {
    await field?.fill('')
    desktop.hold()
    await sound.speak('microphone', NOTES)
    letGo()
    await expect.poll(() => field?.inputValue(), { timeout: TRANSCRIPTION_MS }).toMatch(HEARD)
  }
  expect(desktop.questions).toEqual(asked)
})
