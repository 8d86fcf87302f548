import { expect, it } from 'vitest'
import { createIntentKeys } from './intentKeys'
import { InvalidAnswerError } from '../loomwell/invalidAnswer'
import { LoomwellHttpError } from '../loomwell/transport'

const answered = (status: number) => new LoomwellHttpError('no', 'backend_error', status)

it.each<[outcome: string, failure: Error | null, isKept: boolean]>([
  ['a success', null, false],
  ['a refusal', answered(400), false],
  ['a conflict', answered(409), false],
  ['no answer', new TypeError('Failed to fetch'), true],
  ['a time limit', new DOMException('late', 'TimeoutError'), true],
  ['a broken deployment', answered(503), true],
  ['a malformed answer', new InvalidAnswerError('odd'), true],
])('after %s it keeps the key only while the outcome is unknown', async (_, failure, isKept) => {
  const keys = createIntentKeys()
  const sent: string[] = []
  const write = (key: string) => {
    sent.push(key)
    return failure && sent.length === 1 ? Promise.reject(failure) : Promise.resolve('saved')
  }
  await keys.send('rename to A', write).catch(() => undefined)
  await keys.send('rename to B', write)
  await keys.send('rename to A', write)
  expect(sent[2] === sent[0]).toBe(isKept)
  expect(sent[1]).not.toBe(sent[0])
})
