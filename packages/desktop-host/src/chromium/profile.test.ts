import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { hostname, tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { prepareProfile } from './profile'

function makeDirectory() {
  const directory = mkdtempSync(join(tmpdir(), 'profile-'))
  onTestFinished(() => rmSync(directory, { recursive: true }))
  return directory
}

it.each(['', '{"profile": {"na', '7'])('mends a profile whose files hold "%s"', (damaged) => {
  const directory = makeDirectory()
  const file = join(directory, 'Default/Preferences')
  mkdirSync(join(directory, 'Default'))
  const state = join(directory, 'Local State')
  for (const each of [file, state]) writeFileSync(each, damaged)
  prepareProfile(directory, 'app.host-test.localhost')
  expect(existsSync(state)).toBe(false)
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({
    profile: {
      password_manager_enabled: false,
      password_manager_leak_detection: false,
      content_settings: {
        exceptions: { local_network: { 'http://app.host-test.localhost:80,*': { setting: 1 } } },
      },
    },
  })
})

it.each([
  ['another computer', 'old-laptop-4321', false],
  ['this one', `${hostname()}-4321`, true],
])('knows whether a browser may still run that was started on %s', (_, mark, isKept) => {
  const directory = makeDirectory()
  symlinkSync(mark, join(directory, 'SingletonLock'))
  prepareProfile(directory, 'app.host-test.localhost')
  expect(readdirSync(directory).includes('SingletonLock')).toBe(isKept)
})
