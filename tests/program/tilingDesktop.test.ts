import { execFile, execFileSync, spawn } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import { beforeAll, expect, it } from 'vitest'
import { startSoundServer, type SoundServer } from '../speech/soundServer'
import {
  HEARD,
  HOTKEY,
  NOTES,
  person,
  press,
  release,
  switchDictationOn,
} from '../support/dictation'
import { endAfterTests } from '../support/endings'
import { eventually, TRANSCRIPTION_MS } from '../support/eventually'
import { createUser } from './runProgram'

let sound: SoundServer
const endings = endAfterTests()
beforeAll(async () => {
  sound = await startSoundServer()
  const user = await createUser()
  endings.push(sound.stop, user.close)
  const folder = mkdtempSync(join(tmpdir(), 'i3-'))
  const config = join(folder, 'config')
  writeFileSync(config, 'font monospace 8\n')
  const manager = spawn('i3', ['-c', config], { stdio: 'ignore' })
  endings.push(
    () => rmSync(folder, { recursive: true }),
    () => manager.kill(),
  )
  await eventually(() => promisify(execFile)('i3-msg', ['workspace 1']))

  const program = await user.run()
  await switchDictationOn(program.page)
  await program.release()
})

it('writes what a person says into a GTK program on another workspace', async () => {
  execFileSync('i3-msg', ['workspace 2'])
  const field = spawn('zenity', ['--entry', '--title=Notes'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const typed = text(field.stdout)
  await eventually(() => person('search', '--name', '^Notes$'))
  press(...HOTKEY)
  await sound.speak('microphone', NOTES)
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
