import type { Locator } from 'playwright-core'
import { beforeAll, expect, it, vi } from 'vitest'
import { startSoundServer, type SoundServer } from '../speech/soundServer'
import { HEARD, NOTES, person, press, release, switchDictationOn } from '../support/dictation'
import { openEditor } from '../support/editor'
import { endAfterTests } from '../support/endings'
import { eventually, TRANSCRIPTION_MS } from '../support/eventually'
import { startLendingDesktop } from '../support/lendingDesktop'
import { startWindowManager } from '../support/windowManager'
import { closeDialog, createUser } from './runProgram'

let desktop: Awaited<ReturnType<typeof startLendingDesktop>>
let sound: SoundServer
/** The text field of another program, which has the focus. */
let field: Locator
const ASKED = ['Hold to dictate: CTRL+ALT+space', 'Allow remote interaction']
const endings = endAfterTests()

beforeAll(async () => {
  desktop = await startLendingDesktop()
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', desktop.address)
  vi.stubEnv('WAYLAND_DISPLAY', 'wayland-0')
  vi.stubEnv('XDG_CURRENT_DESKTOP', 'GNOME')
  endings.push(() => vi.unstubAllEnvs(), desktop.stop)
  sound = await startSoundServer()
  const user = await createUser()
  endings.push(sound.stop, user.close)
  endings.push((await startWindowManager()).stop)

  const program = await user.run()
  await switchDictationOn(program.page)
  await closeDialog(await program.findWindow('One more question'), 'Continue')
  await eventually(() => expect(desktop.questions).toEqual(ASKED))
  const permissions = await program.page.evaluate('loomwell.speech.checkInputPermissions()')
  expect(permissions).toMatchObject({ isWayland: false, lentKeys: ['Control', 'Alt', 'Space'] })
  await program.release()

  const editor = await openEditor()
  endings.push(editor.close)
  field = editor.field
})

it('dictates with keys that a Wayland desktop lends, and has it ask only once', async () => {
  for (const letGo of Object.values(desktop.letGo)) {
    await field.fill('')
    desktop.hold()
    await sound.speak('microphone', NOTES)
    letGo()
    await expect.poll(() => field.inputValue(), { timeout: TRANSCRIPTION_MS }).toMatch(HEARD)
  }
  expect(desktop.questions).toEqual(ASKED)
})

it('offers the text when the person holds a key that makes another command of the paste', async () => {
  await field.fill('')
  desktop.hold()
  await sound.speak('microphone', NOTES)
  press('Control_L')
  desktop.letGo['the last key']()
  const findOffer = () => person('search', '--name', 'Dictation needs manual insertion')
  await eventually(findOffer, TRANSCRIPTION_MS)
  release('Control_L')
  expect(await field.inputValue()).toBe('')
  await eventually(() => {
    person('key', 'Escape')
    expect(findOffer).toThrow()
  })
})
