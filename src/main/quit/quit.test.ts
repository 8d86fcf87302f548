import { createTestHost, type TestHost } from '@loomwell/desktop-host/testing'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { createQuitGuard, type QuitGuard } from '.'

const STOP_AND_QUIT = 0
const QUIT_ANYWAY = 0
const CANCEL = 1

let host: TestHost
let guard: QuitGuard
let clock: TestClock
let isRecording: boolean
let canSave: boolean
let hasEnded: boolean
/** How stopping the recording goes. */
let stop: () => Promise<void>
beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  host = createTestHost()
  isRecording = true
  canSave = true
  hasEnded = false
  void host.ended.then(() => {
    hasEnded = true
  })
  stop = async () => {
    isRecording = false
  }
  clock = createTestClock()
  guard = createQuitGuard({
    clock,
    app: host.app,
    dialogs: host.dialogs,
    recorder: {
      isRecordingOrFinalizing: () => isRecording,
      stopRecording: () => stop(),
      getFinalizeInFlight: () => null,
    },
    drafts: { save: () => canSave },
    getMainWindow: () => null,
  })
})

const questions = () => host.log.of('dialogs.showMessage')
const settle = () => new Promise((resolve) => setImmediate(resolve))

it('quits without a question when nothing records', async () => {
  isRecording = false
  host.app.quit()
  await host.ended
  expect(questions()).toEqual([])
})

it('asks before it ends with words that it cannot save', async () => {
  isRecording = false
  canSave = false
  host.answers.push(CANCEL, QUIT_ANYWAY)
  host.app.quit()
  await settle()
  expect([questions().length, hasEnded]).toEqual([1, false])
  host.app.quit()
  await host.ended
  expect(questions()).toHaveLength(2)
})

it('ends also where no question can be shown', async () => {
  vi.spyOn(host.dialogs, 'showMessage').mockRejectedValue(new Error('No window opens.'))
  canSave = false
  host.app.quit()
  await host.ended
  expect(isRecording).toBe(false)
})

describe('while a meeting records', () => {
  it('goes on recording when the user cancels, and asks again the next time', async () => {
    host.answers.push(CANCEL, CANCEL)
    host.app.quit()
    await settle()
    host.app.quit()
    await settle()
    expect([questions().length, isRecording, hasEnded]).toEqual([2, true, false])
  })

  it('asks once, writes the recording, and only then ends', async () => {
    let written = () => {}
    stop = () =>
      new Promise((resolve) => {
        written = () => {
          isRecording = false
          resolve()
        }
      })
    host.answers.push(STOP_AND_QUIT)
    host.app.quit()
    host.app.quit()
    await settle()
    host.app.quit()
    await settle()
    expect([questions().length, hasEnded]).toEqual([1, false])
    written()
    await host.ended
  })

  it.each([
    ['fails to stop', () => Promise.reject(new Error('The engine is gone'))],
    ['claims to record on', () => Promise.resolve()],
  ])('ends all the same when the recorder %s', async (_, failure) => {
    stop = failure
    host.answers.push(STOP_AND_QUIT)
    host.app.quit()
    await host.ended
  })

  it('protects a later recording when a restart that was allowed did not happen', async () => {
    host.answers.push(STOP_AND_QUIT, CANCEL)
    expect(await guard.mayEnd()).toBe(true)
    isRecording = true
    host.app.quit()
    await settle()
    expect([questions().length, hasEnded]).toEqual([2, false])
  })
  it('ends all the same when the recorder never answers', async () => {
    stop = () => new Promise(() => {})
    host.answers.push(STOP_AND_QUIT)
    host.app.quit()
    await settle()
    expect(hasEnded).toBe(false)
    await clock.advance(30_000)
    await host.ended
  })

  it('asks again later when a restart that was allowed did not happen', async () => {
    stop = () => Promise.resolve()
    host.answers.push(STOP_AND_QUIT, CANCEL)
    expect(await guard.mayEnd()).toBe(true)
    await clock.advance(60_000)
    host.app.quit()
    await settle()
    expect([questions().length, hasEnded]).toEqual([2, false])
  })
})
