import { execFileSync, spawn } from 'node:child_process'
import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { beforeAll, expect, it, onTestFinished } from 'vitest'
import { startSoundServer, type SoundServer } from '../speech/soundServer'
import {
  HEARD,
  HOTKEY,
  SPOKEN,
  person,
  press,
  release,
  switchDictationOn,
} from '../support/dictation'
import { endAfterTests } from '../support/endings'
import { eventually, TRANSCRIPTION_MS } from '../support/eventually'
import { startTilingManager } from '../support/windowManager'
import { createUser } from './runProgram'

let sound: SoundServer
const endings = endAfterTests()
beforeAll(async () => {
  sound = await startSoundServer()
  const user = await createUser()
  endings.push(sound.stop, user.close)
  endings.push((await startTilingManager()).stop)

  const program = await user.run()
  await switchDictationOn(program.page)
  await program.release()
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
  await sound.speak('microphone', SPOKEN)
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
    expect(selected()).toMatch(HEARD)
  }, TRANSCRIPTION_MS)
  person('key', 'Return')
  expect(await typed).toMatch(HEARD)
})
