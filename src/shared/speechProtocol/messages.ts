import type { JsonRecord } from '../json/records'
import type { SpeechRequestType } from './requests'

/** One line to the engine: the request's own fields stand beside `id` and `type`. */
export type SpeechRequestLine = JsonRecord & { id: string; type: SpeechRequestType }

/** One line from the engine that answers a request. */
export type SpeechResponseLine =
  | { id: string; ok: true; result: unknown }
  | { id: string; ok: false; error: { message: string; kind: string } }
