import { createStoredValues } from '@renderer/kit/lib/storedValues'
import { beforeEach, expect, it, vi } from 'vitest'
import { createDictation } from './dictation'
import { speechModel } from './testing/speechModel'

const values = createStoredValues(() => {
  throw new Error('No storage')
})
values.readText = () => 'small'

beforeEach(() => void vi.spyOn(console, 'info').mockReturnValue())

/** An engine that answers when the test says so. */
function startEngine() {
  const listeners = new Map<string, (payload: unknown) => void>()
  const answers: { resolve(text: string): void; reject(failure: Error): void }[] = []
  const speech = {
    listModels: async () => ({ models: [speechModel('small', 'ready')] }),
    setSelectedModel: vi.fn(async () => {}),
    preload: vi.fn(async () => {}),
    startRecording: vi.fn(async () => {}),
    stopRecording: () =>
      new Promise<{ text: string }>((resolve, reject) =>
        answers.push({ resolve: (text) => resolve({ text }), reject }),
      ),
    cancel: vi.fn(async () => {}),
    onEvent(name: string, listener: (payload: unknown) => void) {
      listeners.set(name, listener)
      return () => void listeners.delete(name)
    },
  }
  const dictation = createDictation(speech, { values, now: () => 0 })
  const emit = (name: string, payload: unknown) => listeners.get(name)?.(payload)
  return { speech, dictation, answers, emit, listeners }
}

it.each(['event first', 'answer first', 'answer only'])('takes the text once: %s', async (way) => {
  const { dictation, answers, emit } = startEngine()
  const take = vi.fn()
  const other = vi.fn()
  dictation.attach(other)
  await dictation.start(take)
  const stopped = dictation.stop()
  if (way === 'event first') emit('text', { text: 'Hello' })
  answers[0]?.resolve('Hello')
  await stopped
  if (way === 'answer first') emit('text', { text: 'Hello' })
  expect(take.mock.calls).toEqual([['Hello']])
  expect(other).not.toHaveBeenCalled()
  expect(dictation.store.getState().status).toBe('idle')
})

it('keeps text and failures of a recording from the one that came after it', async () => {
  const { dictation, answers } = startEngine()
  const [first, second] = [vi.fn(), vi.fn()]
  await dictation.start(first)
  const overtaken = dictation.stop()
  await dictation.start(second)
  answers[0]?.resolve('Too late')
  await overtaken
  const cancelled = dictation.stop()
  await dictation.cancel()
  answers[1]?.reject(new Error('This recording is no longer active.'))
  await cancelled
  expect(first).not.toHaveBeenCalled()
  expect(second).not.toHaveBeenCalled()
})

it('follows the engine while a field is shown, and loads the chosen model', async () => {
  const { speech, dictation, emit, listeners } = startEngine()
  const take = vi.fn()
  const detach = dictation.attach(take)
  emit('recording-state', { status: 'recording' })
  emit('recording-state', { status: 'broken' })
  expect(dictation.store.getState().status).toBe('recording')
  emit('text', { text: 'From before' })
  expect(take).toHaveBeenCalledWith('From before')
  expect(await dictation.checkModel()).toBe(true)
  await vi.waitFor(() => expect(speech.preload).toHaveBeenCalled())
  detach()
  expect(listeners.size).toBe(0)
})
