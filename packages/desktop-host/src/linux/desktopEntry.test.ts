import { appendFileSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { createLoginItem } from './desktopEntry'

it('starts hidden at login, until the person switches it off here or on the desktop', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'login-'))
  vi.stubEnv('XDG_CONFIG_HOME', folder)
  const item = createLoginItem({ name: 'test', productName: 'Test', startCommand: ['/bin/test'] })
  vi.unstubAllEnvs()
  const entry = join(folder, 'autostart/test.desktop')

  expect(await item.isSet()).toBe(false)
  await item.set(true)
  expect(await item.isSet()).toBe(true)
  expect(readFileSync(entry, 'utf8')).toContain('\nExec=/bin/test --hidden\n')
  appendFileSync(entry, 'Hidden=true\n')
  expect(await item.isSet()).toBe(false)
  await item.set(true)
  expect(await item.isSet()).toBe(true)
  await item.set(false)
  expect(await item.isSet()).toBe(false)
  rmSync(folder, { recursive: true })
})
