import { beforeEach, expect, it } from 'vitest'
import { createCaptureSlot, type CaptureSlot } from './captureSlot'

interface Sent {
  type: string
  fields: object
  answer(result?: unknown): Promise<void>
  fail(message: string): Promise<void>
}

let sent: Sent[]
let slot: CaptureSlot

const settled = () => new Promise((resolve) => setImmediate(resolve))
const last = () => {
  const request = sent.at(-1)
  if (!request) throw new Error('Nothing was sent.')
  return request
}

beforeEach(() => {
  sent = []
  const sendRequest = (type: string, fields: object = {}) =>
    new Promise<never>((resolve, reject) => {
      sent.push({
        type,
        fields,
        async answer(result = null) {
          resolve(result as never)
          await settled()
        },
        async fail(message) {
          reject(new Error(message))
          await settled()
        },
      })
    })
  slot = createCaptureSlot({ sendRequest, onEngineEnded: () => () => {} })
})

it('belongs to one owner from the first moment until the text is there', async () => {
  const start = slot.startCapture('composer')
  await expect(slot.startCapture('dictation:1')).rejects.toThrow(
    'The microphone is already in use.',
  )
  await last().answer()
  await start
  const finish = slot.finishCapture('composer', false)
  await expect(slot.finishCapture('composer')).rejects.toThrow(
    'This recording is no longer active.',
  )
  await settled()
  expect(last()).toMatchObject({ type: 'stop-recording', fields: {} })
  await last().answer({ text: 'hello' })
  expect(await finish).toEqual({ text: 'hello' })
  void slot.startCapture('dictation:2')
  expect(last().type).toBe('start-recording')
})

it('is free again after a start that failed', async () => {
  const start = slot.startCapture('composer')
  const outcome = expect(start).rejects.toThrow('No microphone')
  await last().fail('No microphone')
  await outcome
  void slot.startCapture('composer')
  expect(sent).toHaveLength(2)
})

it('lets the next owner wait for a cancellation, which leaves a waiting finish without text', async () => {
  void slot.startCapture('composer')
  const finish = slot.finishCapture('composer')
  const cancel = slot.cancelCapture('composer')
  const next = slot.startCapture('dictation:1')
  await last().answer()
  expect(last().type).toBe('cancel')
  expect(await finish).toEqual({ text: '' })
  await last().answer()
  await cancel
  expect(last().type).toBe('start-recording')
  await last().answer()
  await next
})

it.each([[{ sessionId: 'other', generation: 1 }], [{ sessionId: 'page', generation: 0 }], [null]])(
  'refuses live words with the receipt %j',
  async (receipt) => {
    const start = slot.startCapture('page', true)
    const outcome = expect(start).rejects.toThrow('does not support Calendar live words')
    await last().answer(receipt)
    await outcome
    expect(last()).toMatchObject({ type: 'cancel', fields: { sessionId: 'page' } })
    void slot.startCapture('composer')
    expect(last().type).toBe('start-recording')
  },
)

it('knows whose live words an event brings', async () => {
  void slot.startCapture('page', true)
  const afterStart = slot.ownsPartialAfterStart('page', 7)
  expect(slot.ownsPartial('page', 7)).toBe(false)
  await last().answer({ sessionId: 'page', generation: 7 })
  expect(await afterStart).toBe(true)
  expect(slot.ownsPartial('page', 6)).toBe(false)
  void slot.finishCapture('page')
  expect(slot.ownsPartial('page', 7)).toBe(false)
  await settled()
  expect(last().fields).toEqual({ delivery: 'response', sessionId: 'page', captureGeneration: 7 })
})
