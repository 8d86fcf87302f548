/*
 * Checks when a repeated request carries the same idempotency key. `isSameChange` sends 'rename to
 * A' twice, lets something happen during or between the two, and compares the keys that `write`
 * received. The same key means the first change still counted as unsettled.
 */
import { expect, it } from 'vitest'
import { createIntentKeys, type IntentKeys } from './intentKeys'
import { InvalidAnswerError } from '../loomwell/invalidAnswer'
import { LoomwellHttpError } from '../loomwell/transport'

const answered = (status: number) => new LoomwellHttpError('no', 'backend_error', status)
const lost = new TypeError('Failed to fetch')
const succeed = () => Promise.resolve()
const refuse = () => Promise.reject(answered(400))

it.each<[outcome: string, failure: Error | null, isSame: boolean]>([
  ['a success', null, false],
  ['a refusal', answered(400), false],
  ['a conflict', answered(409), false],
  ['no answer', lost, true],
  ['a time limit', new DOMException('late', 'TimeoutError'), true],
  ['a broken deployment', answered(503), true],
  ['a malformed answer', new InvalidAnswerError('odd'), true],
])(
  'after %s the same request is the same change only while nobody knows its outcome',
  async (_, failure, isSame) => {
    expect(await isSameChange(failure, () => {})).toBe(isSame)
  },
)

it.each<[meanwhile: string, act: (keys: IntentKeys) => unknown]>([
  ['its person has seen the result', (keys) => keys.settle()],
  ['they have asked for something else', (keys) => keys.send('rename to B', succeed)],
  ['they were refused something else', (keys) => keys.send('B', refuse).catch(() => null)],
])('after a lost answer the same request is another change once %s', async (_, act) => {
  expect(await isSameChange(lost, act)).toBe(false)
})

// `settle` runs inside `write`, before the failure is known. The lost answer then puts the change
// back, so the second request finds its key again.
it('takes nothing for the result that was seen before the answer got lost', async () => {
  expect(
    await isSameChange(
      lost,
      () => {},
      (keys) => keys.settle(),
    ),
  ).toBe(true)
})

async function isSameChange(
  failure: Error | null,
  act: (keys: IntentKeys) => unknown,
  actOnTheWay?: (keys: IntentKeys) => void,
) {
  const keys = createIntentKeys()
  const sent: string[] = []
  const write = (key: string) => {
    sent.push(key)
    actOnTheWay?.(keys)
    // Only the first write can fail; the second needs just to record its key.
    return failure && sent.length === 1 ? Promise.reject(failure) : succeed()
  }
  await keys.send('rename to A', write).catch(() => undefined)
  await act(keys)
  await keys.send('rename to A', write)
  return sent[1] === sent[0]
}
