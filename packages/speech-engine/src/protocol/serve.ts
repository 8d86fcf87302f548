/*
 * Speaks a protocol of JSON lines: requests come in, answers and events go out. A line is parsed,
 * its type looked up, its fields checked and its handler run, and the answer carries the `id` of
 * the request. The loop does not wait for handlers, so answers can leave in another order than
 * their requests came, and the `id` is what pairs them.
 */
import { createInterface } from 'node:readline'
import type { Readable, Writable } from 'node:stream'
import { isRecord, parseJson } from '@shared/json/records'
import type {
  SpeechEventName,
  SpeechEvents,
  SpeechRequestFields,
  SpeechRequestType,
  SpeechResult,
} from '@shared/speechProtocol'
import { REQUEST_FIELDS } from './requestFields'
import { messageOf, SpeechError } from './speechError'

export type Emit = <Name extends SpeechEventName>(event: Name, fields: SpeechEvents[Name]) => void

/** One handler for each request. */
export type RequestHandlers = {
  readonly [T in SpeechRequestType]: (
    fields: SpeechRequestFields<T>,
  ) => SpeechResult<T> | Promise<SpeechResult<T>>
}

/**
 * `Object.hasOwn` keeps inherited names such as 'toString' from passing as requests.
 */
const isRequestType = (type: unknown): type is SpeechRequestType =>
  typeof type === 'string' && Object.hasOwn(REQUEST_FIELDS, type)

/**
 * Being async, it turns a handler that throws at once into a rejection, which `serve` writes as an
 * answer instead of leaving its loop.
 */
async function answer<T extends SpeechRequestType>(
  handlers: RequestHandlers,
  type: T,
  fields: unknown,
): Promise<SpeechResult<T>> {
  const isSound = REQUEST_FIELDS[type]
  if (!isSound(fields)) {
    throw new SpeechError(`The request '${type}' is incomplete.`, 'invalid-request')
  }
  return handlers[type](fields)
}

/** Events and answers, a line each. */
export function createMessages(output: Writable) {
  const write = (message: object) => void output.write(`${JSON.stringify(message)}\n`)
  const emit: Emit = (event, fields) => write({ event, ...fields })
  return { write, emit }
}

/** Answers every request line; resolves when nobody is left to ask. */
export async function serve(
  input: Readable,
  write: (message: object) => void,
  handlers: RequestHandlers,
): Promise<void> {
  for await (const line of createInterface({ input })) {
    const request = parseJson(line)
    // Without a record there is no `id` to answer to, so the line is skipped.
    if (!isRecord(request)) continue
    const { id, type } = request
    const answered = isRequestType(type)
      ? answer(handlers, type, request)
      : Promise.reject(new SpeechError(`Unknown request '${String(type)}'.`, 'unknown-request'))
    // Not awaited: a cancel must be read while the request it ends is still running.
    answered.then(
      (result) => write({ id, ok: true, result: result ?? null }),
      (error: unknown) => write({ id, ok: false, error: describe(error) }),
    )
  }
}

const describe = (error: unknown) => ({
  message: messageOf(error),
  kind: error instanceof SpeechError ? error.kind : 'unknown',
})
