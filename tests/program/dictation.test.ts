import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { beforeAll, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { startSoundServer, type SoundServer } from '../speech/soundServer'
import { connectToBrowser } from '../support/browser'
import {
  HEARD,
  HOTKEY,
  SPOKEN,
  person,
  press,
  release,
  switchDictationOn,
} from '../support/dictation'
import { openEditor, type Editor } from '../support/editor'
import { endAfterTests } from '../support/endings'
import { eventually, TRANSCRIPTION_MS } from '../support/eventually'
import { startLendingDesktop } from '../support/lendingDesktop'
import { startWindowManager } from '../support/windowManager'
import { closeDialog, createUser, type UserOfProgram } from './runProgram'

let sound: SoundServer
let user: UserOfProgram
let editor: Editor
const endings = endAfterTests()

const written = () => editor.field.inputValue()
const findOffer = () => person('search', '--name', 'Dictation needs manual insertion')

beforeAll(async () => {
  sound = await startSoundServer()
  endings.push(sound.stop)
  user = await createUser()
  endings.push(user.close)
  const manager = await startWindowManager()
  endings.push(manager.stop)

  const program = await user.run()
  await switchDictationOn(program.page)
  await program.release()

  editor = await openEditor()
  endings.push(editor.close)
})

beforeEach(async ({ onTestFailed }) => {
  onTestFailed(() => void release(...HOTKEY, 'Shift_L'))
  await editor.activate()
  await editor.field.fill('')
})

it('writes what a person says into the program in front of them', async () => {
  // A short press first: its end must not take the next one with it.
  person('keydown', 'Control_L', 'keydown', 'Alt_L', 'keyup', 'Alt_L', 'keydown', 'Alt_L')
  await sound.speak('microphone', SPOKEN)
  release(...HOTKEY)
  await expect.poll(written, { timeout: TRANSCRIPTION_MS }).toMatch(HEARD)
  await sleep(300)
  expect((await written()).length).toBeLessThan(1.5 * SPOKEN.length)
})

it('pastes on a keyboard whose letters stand elsewhere', async () => {
  execFileSync('setxkbmap', ['us', '-variant', 'dvorak'])
  onTestFinished(() => void execFileSync('setxkbmap', ['us']))
  press(...HOTKEY)
  await sound.speak('microphone', SPOKEN)
  release(...HOTKEY)
  await expect.poll(written, { timeout: TRANSCRIPTION_MS }).toMatch(HEARD)
})

it('offers the text when the person holds a key that would spoil the pasting', async () => {
  press(...HOTKEY)
  await sound.speak('microphone', SPOKEN)
  press('Shift_L')
  release(...HOTKEY)
  await eventually(findOffer, TRANSCRIPTION_MS)
  release('Shift_L')
  expect(await written()).toBe('')

  const browser = await connectToBrowser(join(user.dataDirectory, 'browser'))
  const copy = await eventually(async () => {
    for (const page of browser.contexts().flatMap((context) => context.pages())) {
      const button = page.getByRole('button', { name: 'Copy transcript' })
      if ((await button.count()) > 0) return button
    }
    throw new Error('The transcript is not offered.')
  })
  await copy.click()
  await browser.close()
  await eventually(async () => {
    await editor.field.page().bringToFront()
    await editor.field.press('Control+v')
    expect(await written()).toMatch(HEARD)
  })
  await eventually(() => expect(findOffer).toThrow())
})

describe('with keys that a Wayland desktop lends', () => {
  let desktop: Awaited<ReturnType<typeof startLendingDesktop>>
  const ASKED = ['Hold to dictate: CTRL+ALT+space', 'Allow remote interaction']
  const endings = endAfterTests()

  beforeAll(async () => {
    desktop = await startLendingDesktop()
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', desktop.address)
    vi.stubEnv('WAYLAND_DISPLAY', 'wayland-0')
    vi.stubEnv('XDG_CURRENT_DESKTOP', 'GNOME')
    endings.push(() => vi.unstubAllEnvs(), desktop.stop)
    const user = await createUser()
    endings.push(user.close)
    const program = await user.run()
    await switchDictationOn(program.page)
    await closeDialog(await program.findWindow('One more question'), 'Continue')
    await eventually(() => expect(desktop.questions).toEqual(ASKED))
    const permissions = await program.page.evaluate('loomwell.speech.checkInputPermissions()')
    expect(permissions).toMatchObject({ isWayland: false, lentKeys: ['Control', 'Alt', 'Space'] })
    await program.release()
  })

  it('dictates, and has the desktop ask only once', async () => {
    for (const letGo of Object.values(desktop.letGo)) {
      await editor.field.fill('')
      desktop.hold()
      await sound.speak('microphone', SPOKEN)
      letGo()
      await expect.poll(written, { timeout: TRANSCRIPTION_MS }).toMatch(HEARD)
    }
    expect(desktop.questions).toEqual(ASKED)
  })

  it('offers the text when the person holds a key that makes another command of the paste', async () => {
    desktop.hold()
    await sound.speak('microphone', SPOKEN)
    press('Control_L')
    desktop.letGo['the last key']()
    await eventually(findOffer, TRANSCRIPTION_MS)
    release('Control_L')
    expect(await written()).toBe('')
    await eventually(() => {
      person('key', 'Escape')
      expect(findOffer).toThrow()
    })
  })
})
