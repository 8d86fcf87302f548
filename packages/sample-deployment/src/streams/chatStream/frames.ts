/*
 * Defines which frames a client may send over the chat stream and checks received values against
 * them. The schemas are the single source: the frame names and the static types are derived from
 * them. A received value is first read loosely for its type and request id, then strictly by the
 * schema of that type, so that even a malformed frame can be answered under its own request id.
 */
import { z } from 'zod'

const request_id = z.string().min(1)
const idempotency_key = z.string().min(1)
/**
 * Loose objects: further fields of an attachment are let through, but one whose status is not
 * `ready` fails the whole frame.
 */
const attachments = z.array(z.looseObject({ status: z.literal('ready'), path: z.string() }))
const approve_mode = z.enum(['manual', 'auto_review', 'always'])

const newMessage = {
  request_id,
  idempotency_key,
  message: z.string(),
  mode: z.string().optional(),
  reasoning_effort: z.enum(['none', 'low', 'medium', 'high', 'xhigh']).optional(),
}
/**
 * Only a literal `true` passes, so a client that leaves this out cannot start, append, regenerate
 * or edit an ordinary turn.
 */
const turn = { rule_confirmation_supported: z.literal(true) }
const inConversation = { conversation_id: z.string() }
const mayUseFolder = { local_connection_id: z.string().optional() }

/**
 * The empty tuple admits `[]` and nothing else, so a calendar submission cannot carry attachments.
 * It also has no `mode` or `reasoning_effort`, and the strict objects that spread it refuse them.
 */
const calendarSubmission = {
  request_id,
  idempotency_key,
  message: z.string(),
  attachments: z.tuple([]),
  calendar_submission: z.strictObject({
    version: z.literal(1),
    intent: z.enum(['automatic', 'explicit_resume']),
    input_kind: z.enum(['text', 'voice']),
  }),
}

/**
 * Each key must equal the `type` literal inside its schema, because the key picks the schema.
 * Strict objects refuse unknown fields, so a new client field has to be added here before anybody
 * sends it. In the unions, a frame has to fit one variant entirely: a calendar submission with
 * `rule_confirmation_supported` fits neither.
 */
const schemas = {
  authenticate: z.strictObject({
    type: z.literal('authenticate'),
    request_id,
    access_token: z.string(),
    stream_first_answers: z.literal(1).optional(),
    stream_first_reasoning: z.literal(1).optional(),
  }),
  start_turn: z.union([
    z.strictObject({
      type: z.literal('start_turn'),
      ...newMessage,
      ...turn,
      conversation: z.strictObject({
        attachments: attachments.optional(),
        project_id: z.string().nullable(),
        scoped_loomwell_path: z.string().nullable(),
        title: z.string().min(1).optional(),
        approve_mode,
        companyWideSearch: z.literal(true).optional(),
      }),
    }),
    z.strictObject({
      type: z.literal('start_turn'),
      ...calendarSubmission,
      conversation_id: z.null(),
      conversation: z.strictObject({ approve_mode }),
    }),
  ]),
  append_turn: z.union([
    z.strictObject({
      type: z.literal('append_turn'),
      ...newMessage,
      ...turn,
      ...inConversation,
      ...mayUseFolder,
      attachments: attachments.optional(),
    }),
    z.strictObject({
      type: z.literal('append_turn'),
      ...calendarSubmission,
      ...inConversation,
    }),
  ]),
  regenerate_turn: z.strictObject({
    type: z.literal('regenerate_turn'),
    request_id,
    idempotency_key,
    ...turn,
    ...inConversation,
    ...mayUseFolder,
    assistant_message_id: z.string(),
  }),
  edit_turn: z.strictObject({
    type: z.literal('edit_turn'),
    request_id,
    idempotency_key,
    ...turn,
    ...inConversation,
    ...mayUseFolder,
    user_message_id: z.string(),
    message: z.string(),
  }),
  subscribe_conversation: z.strictObject({
    type: z.literal('subscribe_conversation'),
    request_id,
    ...inConversation,
    after_conversation_seq: z.int().nonnegative(),
  }),
  steer_turn: z.strictObject({
    type: z.literal('steer_turn'),
    request_id,
    idempotency_key,
    ...inConversation,
    turn_id: z.string(),
    message: z.string(),
    attachments,
  }),
  cancel_turn: z.strictObject({
    type: z.literal('cancel_turn'),
    request_id,
    ...inConversation,
    turn_id: z.string(),
    reason: z.string(),
  }),
}

type Schemas = typeof schemas
export type FrameType = keyof Schemas
/**
 * Maps each name to its output and then indexes by the same names, which gives a union.
 * `ClientFrame<'edit_turn'>` is one frame, and plain `ClientFrame` is all of them, told apart by
 * `type`.
 */
export type ClientFrame<Type extends FrameType = FrameType> = {
  [T in Type]: z.output<Schemas[T]>
}[Type]

/**
 * Own keys only: with `in`, a type such as `toString` would be found on the prototype and taken
 * for a schema.
 */
const isKnown = (type: unknown): type is FrameType =>
  typeof type === 'string' && Object.hasOwn(schemas, type)

/** Reads a frame of the chat stream, or says what is wrong with it. */
export function parseClientFrame(
  received: unknown,
): { frame: ClientFrame } | { complaint: string; requestId?: string } {
  // A value that is no object has no `data`, so the empty object takes its place: `null` ends as
  // the complaint `Unknown frame type undefined` instead of throwing.
  const { type, request_id: id } = z.looseObject({}).safeParse(received).data ?? {}
  const requestId = typeof id === 'string' ? id : undefined
  if (!isKnown(type)) return { complaint: `Unknown frame type ${String(type)}`, requestId }
  const { success, data, error } = schemas[type].safeParse(received)
  return success ? { frame: data } : { complaint: z.prettifyError(error), requestId }
}
