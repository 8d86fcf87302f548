import { textOf, type JsonRecord } from '../../json/records'
import { optionalNonEmptyString } from '../args'
import { LoomwellProtocolError } from '../errors'
import { encodeIdentifier, encodePath, encodeSegment, normalizeRelativePath } from '../paths'

type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'

/** The REST call behind a named command. */
export interface CommandCall {
  /**
   * Method and path. `{x}` stands for the identifier in argument x, `{x:uri}` for one that keeps the
   * marks `!'()*`, `{x:path}` for a knowledge path.
   */
  readonly call: `${Method} /${string}`
  /** Arguments that are knowledge paths, for query and body to take in their canonical form. */
  readonly paths?: readonly string[]
  readonly query?: (args: JsonRecord) => string
  /** Members that are undefined are left out of the JSON; without a record there is no body. */
  readonly body?: (args: JsonRecord) => unknown
  /** Sent without the user's token. */
  readonly isPublic?: true
  /** What the command answers, when that is not the deployment's answer itself. */
  readonly result?: (answer: unknown) => unknown
  /** Nothing is left to do when the deployment answers 404. */
  readonly goneIsDone?: true
  /** The pages of the workspace show the same after it, although it is no GET. */
  readonly changesNoPage?: true
}

export type CommandCalls = Readonly<Record<string, CommandCall>>

export interface CommandRequest {
  method: string
  path: string
  body?: unknown
}

/**
 * The request that a command makes with these arguments; throws when they allow none. `encodeName` writes
 * the identifiers that name no form of their own.
 */
export function commandRequest(
  { call, paths = [], query, body }: CommandCall,
  args: JsonRecord,
  encodeName = encodeSegment,
): CommandRequest {
  const [method = '', template = ''] = call.split(' ')
  const path = template.replace(/\{(\w+):?(\w*)\}/g, (_, name: string, form: string) =>
    form === 'path'
      ? encodePath(knowledgePath(args, name))
      : encodeIdentifier(args[name], form === 'uri' ? encodeURIComponent : encodeName),
  )
  const canonical = Object.fromEntries(paths.map((name) => [name, knowledgePath(args, name)]))
  const given = { ...args, ...canonical }
  return { method, path: path + (query?.(given) ?? ''), body: body?.(given) ?? undefined }
}

/** The result of a command whose answer means nothing to its caller. */
export const nothing = (): undefined => undefined

/** The text argument of that name, without which the command makes no sense. */
export function requiredText(args: JsonRecord, name: string): string {
  const value = args[name]
  if (typeof value !== 'string') throw new TypeError(`${name} is required.`)
  return value
}

const knowledgePath = (args: JsonRecord, name: string): string =>
  normalizeRelativePath(requiredText(args, name))

/** The text unchanged, or a refusal in the given words when it is missing or blank. */
export function nonBlank(value: unknown, refusal: string): string {
  const text = optionalNonEmptyString(value)
  if (text === undefined) throw new LoomwellProtocolError('backend_error', refusal)
  return text
}

export const trueOnly = (value: unknown): true | undefined => value === true || undefined

export const nonEmptyText = (value: unknown): string | undefined => textOf(value) || undefined

/** The value unless it is null or an empty text. */
export const unlessEmpty = (value: unknown): unknown =>
  value === '' ? undefined : (value ?? undefined)
