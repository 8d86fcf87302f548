/*
 * Runs `lockInstance` on a temporary home folder, with computers told apart only by the name given
 * to `startOn`. Two clocks are steered by hand: `look` moves the intervals of running programs,
 * and `fakeTime` moves `performance.now` for the one that waits. `cutOff` comes between two
 * starts, so that the second finds the socket's name but nobody behind it.
 */
import { existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { lockInstance } from './instanceLock'
import { HIDDEN } from './platform'

let home = ''
beforeEach(() => {
  // Kept apart from `home`, which a test may point to a subfolder, so that the cleanup still
  // removes the whole tree.
  const folder = mkdtempSync(join(tmpdir(), 'home-'))
  home = folder
  // Only intervals are faked: `sleep` has to go on in real time.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => {
    vi.useRealTimers()
    rmSync(folder, { recursive: true })
  })
})

const startOn = (computer: string, leave = () => false, launchArguments: string[] = []) =>
  lockInstance(home, launchArguments, () => {}, leave, computer)

/** Lets running programs find out whether they are wanted elsewhere. */
async function look(isDone = () => true) {
  do {
    // The fake clock fires what is due, then the real pause lets file and socket work finish.
    vi.advanceTimersByTime(3000)
    await sleep(50)
  } while (!isDone())
}

/** Returns a function that lets this much time pass for a computer that waits for another. */
function fakeTime() {
  let now = 0
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  return async (ms: number) => {
    now += ms
    // It looks five times a second.
    await sleep(250)
  }
}

/** Nobody answers behind the socket of another computer. */
function cutOff() {
  rmSync(join(home, 'instance'))
  writeFileSync(join(home, 'instance'), '')
}

it('hands later launches over from a home folder however long its name is', async () => {
  // These are 8 × 22 = 176 characters, more than the 107 bytes a socket path may have.
  home = join(home, 'department-of-physics/'.repeat(8))
  const first = await startOn('office')
  expect(await startOn('office')).toBeNull()
  await first?.release()
  expect(readdirSync(home)).toEqual([])
})

// Root may read everything.
it.skipIf(process.getuid?.() === 0)('touches nothing where a file is another user’s', async () => {
  // Mode 0 denies reading even to the owner, which stands in for a file of another user. A name
  // that doesn't end in `.json` is skipped.
  writeFileSync(join(home, 'drafts.json.1a2b.tmp'), '', { mode: 0 })
  await (await startOn('office'))?.release()
  writeFileSync(join(home, 'drafts.json'), '{}', { mode: 0 })
  await expect(startOn('office')).rejects.toThrow(/drafts\.json\. .* sudo chown/)
  expect(readdirSync(home)).toEqual(['drafts.json', 'drafts.json.1a2b.tmp'])
})

it('starts also where the disk takes no mark of it', async () => {
  const leave = vi.fn(() => true)
  // No file can have this name.
  const lock = await startOn('x'.repeat(300), leave)
  await look()
  expect(leave).not.toHaveBeenCalled()
  await lock?.release()
})

it.each(['ends at last', 'falls asleep'])(
  'goes over to another computer once the first one, which takes long to end, %s',
  async (end) => {
    const passTime = fakeTime()
    const leave = vi.fn(() => true)
    const first = await startOn('office', leave)
    cutOff()
    // Not awaited, since it settles only after the first one has left or was given up.
    const second = startOn('lab')
    await look(() => leave.mock.calls.length > 0)
    await passTime(18_000)
    expect(existsSync(join(home, 'open-on-lab'))).toBe(false)
    // That makes 18 + 26 = 44 seconds of waiting without a release.
    if (end === 'falls asleep') await passTime(26_000)
    else await first?.release()
    await (await second)?.release()
    await first?.release()
    expect(readdirSync(home)).toEqual([])
  },
)

it('asks once, stays where it has to go on, and says so elsewhere', async () => {
  const leave = vi.fn(() => false)
  const first = await startOn('office', leave)
  cutOff()
  // Attached before the looks, so that the rejection never goes unhandled.
  const refusal = expect(startOn('lab')).rejects.toThrow('“office”')
  await look(() => leave.mock.calls.length > 0)
  await refusal
  await look()
  expect(leave).toHaveBeenCalledTimes(1)
  await first?.release()
})

it('stays where somebody may be writing when another computer only starts it at login', async () => {
  const leave = vi.fn(() => true)
  const first = await startOn('office', leave)
  cutOff()
  expect(await startOn('lab', leave, [HIDDEN])).toBeNull()
  await look()
  expect(leave).not.toHaveBeenCalled()
  await first?.release()
})

it.each(['still runs', 'has ended'])(
  'waits for no computer that sleeps, and ends there once it wakes up, when the next one %s',
  async (state) => {
    const passTime = fakeTime()
    const leave = vi.fn(() => true)
    const asleep = await startOn('office', leave)
    cutOff()
    const second = startOn('lab')
    // No interval fires in this loop, so the office stays asleep.
    while (!existsSync(join(home, 'open-on-lab'))) await passTime(5000)
    if (state === 'has ended') await (await second)?.release()
    await look(() => leave.mock.calls.length > 0)
    await asleep?.release()
    if (state === 'has ended') return
    // Null shows that the late release in the office left the lab's socket in place.
    expect(await startOn('lab')).toBeNull()
    await (await second)?.release()
  },
)
