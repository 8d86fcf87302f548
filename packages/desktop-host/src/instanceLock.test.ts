import { existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { lockInstance } from './instanceLock'

const here = vi.hoisted(() => ({ computer: '' }))
vi.mock('node:os', async (original) => ({
  ...(await original<object>()),
  hostname: () => here.computer,
}))

let home = ''
beforeEach(() => {
  const folder = mkdtempSync(join(tmpdir(), 'home-'))
  home = folder
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  onTestFinished(() => {
    vi.useRealTimers()
    rmSync(folder, { recursive: true })
  })
})

const startOn = (computer: string, leave = () => false) => {
  here.computer = computer
  return lockInstance(home, [], () => {}, leave)
}

/** Nobody answers behind the socket of another computer. */
function cutOff() {
  rmSync(join(home, 'instance'))
  writeFileSync(join(home, 'instance'), '')
}

it('hands later launches over from a home folder however long its name is', async () => {
  home = join(home, 'department-of-physics/'.repeat(8))
  const first = await startOn('office')
  expect(await startOn('office')).toBeNull()
  await first?.release()
  expect(readdirSync(home)).toEqual([])
})

// Root may read everything.
it.skipIf(process.getuid?.() === 0)('touches nothing where a file is another user’s', async () => {
  writeFileSync(join(home, 'drafts.json'), '{}', { mode: 0 })
  await expect(startOn('office')).rejects.toThrow('drafts.json')
  expect(readdirSync(home)).toEqual(['drafts.json'])
})

it('goes over to another computer with the same home as soon as the first one has ended', async () => {
  let isWanted = false
  const first = await startOn('office', () => (isWanted = true))
  cutOff()
  let isOpen = false
  const second = startOn('lab').then((lock) => {
    isOpen = true
    return lock
  })
  await vi.advanceTimersByTimeAsync(3000)
  expect([isWanted, isOpen]).toEqual([true, false])
  await first?.release()
  await (await second)?.release()
  expect(readdirSync(home)).toEqual([])
})

it('stays where it has to go on, and says so elsewhere', async () => {
  const first = await startOn('office')
  cutOff()
  const refusal = expect(startOn('lab')).rejects.toThrow('“office”')
  await vi.advanceTimersByTimeAsync(3000)
  await refusal
  await first?.release()
})

it('waits for no computer that is silent, and keeps its place when that one wakes up', async () => {
  const leave = vi.fn(() => true)
  const asleep = await startOn('office', leave)
  cutOff()
  vi.setSystemTime(Date.now() + 120_000)
  const second = await startOn('lab')
  await vi.advanceTimersByTimeAsync(3000)
  expect(leave).toHaveBeenCalled()
  await asleep?.release()
  expect(existsSync(join(home, 'instance'))).toBe(true)
  expect(await startOn('lab')).toBeNull()
  await second?.release()
})
