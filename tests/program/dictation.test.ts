import { execFileSync, spawn } from 'node:child_process'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { beforeAll, beforeEach, expect, it, onTestFinished } from 'vitest'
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
import { openEditor, type Editor } from '../support/editor'
import { endAfterTests } from '../support/endings'
import { eventually, TRANSCRIPTION_MS } from '../support/eventually'
import { startTilingManager } from '../support/windowManager'
import { createUser, type UserOfProgram } from './runProgram'

let sound: SoundServer
let user: UserOfProgram
let editor: Editor
const endings = endAfterTests()

const written = () => editor.field.inputValue()

beforeAll(async () => {
  sound = await startSoundServer()
  endings.push(sound.stop)
  user = await createUser()
  endings.push(user.close)
  const manager = await startTilingManager()
  endings.push(manager.stop)

  const program = await user.run()
  await switchDictationOn(program.page)
  await program.release()

  editor = await openEditor()
  endings.push(editor.close)
})

beforeEach(async () => {
  await editor.activate()
  await editor.field.fill('')
})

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
  onTestFinished(() => void execFileSync('setxkbmap', ['us']))
  press(...HOTKEY)
  await sound.speak('microphone', NOTES)
  release(...HOTKEY)
  await expect.poll(written, { timeout: TRANSCRIPTION_MS }).toMatch(HEARD)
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
    await editor.field.page().bringToFront()
    await editor.field.press('Control+v')
    expect(await written()).toMatch(HEARD)
  })
})

it('writes into a GTK program on another workspace', async () => {
  execFileSync('i3-msg', ['workspace 2'])
  const entry = spawn('zenity', ['--entry', '--title=Notes'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  onTestFinished(() => void entry.kill())
  const typed = text(entry.stdout)
  await eventually(() => person('search', '--name', '^Notes$'))
  press(...HOTKEY)
  // Other words: what the editor had selected can still be read.
  await sound.speak('microphone', 'the budget is ready')
  release(...HOTKEY)
  const selected = () =>
    execFileSync('xclip', ['-o', '-selection', 'primary'], {
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
    })
  await eventually(async () => {
    // Keys of a person and of the program at the same moment would make another command.
    await sleep(500)
    person('key', 'ctrl+a')
    expect(selected()).toMatch(/budget|ready/)
  }, TRANSCRIPTION_MS)
  person('key', 'Return')
  expect(await typed).toMatch(/budget|ready/)
})
