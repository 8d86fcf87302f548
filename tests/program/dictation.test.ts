import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Locator } from 'playwright-core'
import { beforeAll, beforeEach, expect, it } from 'vitest'
import { startSoundServer, type SoundServer } from '../speech/soundServer'
import { connectToBrowser } from '../support/browser'
import {
  HEARD,
  HOTKEY,
  NOTES,
  person,
  press,
  release,
  switchDictationOn,
} from '../support/dictation'
import { openEditor } from '../support/editor'
import { endAfterTests } from '../support/endings'
import { eventually, TRANSCRIPTION_MS } from '../support/eventually'
import { startWindowManager } from '../support/windowManager'
import { createUser, type UserOfProgram } from './runProgram'

let sound: SoundServer
let user: UserOfProgram
/** The text field of another program, which has the focus. */
let field: Locator
const endings = endAfterTests()

const written = () => field.inputValue()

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

  const editor = await openEditor()
  endings.push(editor.close)
  field = editor.field
})

beforeEach(() => field.fill(''))

it('writes what a person says into the program in front of them', async () => {
  // A short press first: its end must not take the next one with it.
  person('keydown', 'Control_L', 'keydown', 'Alt_L', 'keyup', 'Alt_L', 'keydown', 'Alt_L')
  await sound.speak('microphone', NOTES)
  release(...HOTKEY)
  await expect.poll(written, { timeout: TRANSCRIPTION_MS }).toMatch(HEARD)
  await sleep(300)
  expect((await written()).length).toBeLessThan(1.5 * NOTES.length)
})

it('pastes on a keyboard whose letters stand elsewhere', async () => {
  execFileSync('setxkbmap', ['us', '-variant', 'dvorak'])
  press(...HOTKEY)
  await sound.speak('microphone', NOTES)
  release(...HOTKEY)
  await expect.poll(written, { timeout: TRANSCRIPTION_MS }).toMatch(HEARD)
  execFileSync('setxkbmap', ['us'])
})

it('offers the text when the person holds a key that would spoil the pasting', async () => {
  press(...HOTKEY)
  await sound.speak('microphone', NOTES)
  press('Shift_L')
  release(...HOTKEY)
  await eventually(
    () => person('search', '--name', 'Dictation needs manual insertion'),
    TRANSCRIPTION_MS,
  )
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
    await field.page().bringToFront()
    await field.press('Control+v')
    expect(await written()).toMatch(HEARD)
  })
})
