import type { JsonRecord } from '@shared/json/records'
import {
  commandCalls,
  commandRequest,
  nothing,
  type CallName,
  type CommandCall,
  type CommandName,
} from '@shared/loomwellProtocol/commands'
import { isNotFound, withHttpErrors, type JsonOptions, type LoomwellTransport } from './transport'

interface RequestOptions extends Pick<JsonOptions, 'cache' | 'headers' | 'signal'> {
  /** Writes the identifiers of the path. */
  encodeName?: (name: string) => string
}

/** Makes the REST call of a command from the page itself. */
export async function sendCall(
  transport: LoomwellTransport,
  call: CommandCall,
  args: JsonRecord,
  { encodeName, ...options }: RequestOptions = {},
): Promise<unknown> {
  const { method, path, body } = withHttpErrors(() => commandRequest(call, args, encodeName))
  const jsonBody = method === 'GET' ? undefined : body
  const { isPublic, changesNoPage, goneIsDone, result } = call
  const sent = { ...options, method, jsonBody, isPublic, changesNoPage }
  const request = transport.fetchLoomwellJson(path, sent)
  const answer = await (goneIsDone ? request.catch(acceptGone) : request)
  // The main process keeps to itself what no window reads; a page passes it on.
  return result && result !== nothing ? result(answer) : answer
}

function acceptGone(failure: unknown): undefined {
  if (isNotFound(failure)) return undefined
  throw failure
}

/** Does what the main process does for a command that is one JSON call, from the page itself. */
export async function requestCommand(
  transport: LoomwellTransport,
  command: CallName,
  args: JsonRecord,
): Promise<unknown> {
  return sendCall(transport, commandCalls[command], args)
}

/** Sends a command that a web page carries out by the same REST call. */
export const askOf = (transport: LoomwellTransport) => (command: CallName, args: JsonRecord) =>
  transport.runCommandOr(command, args, () => requestCommand(transport, command, args))

type ActionOf<Name, Beginning extends string> = Name extends `${Beginning}${infer Action}`
  ? Action
  : never

/** For commands whose names begin alike: `commandsOf(runCommand, 'schedules.')('list')` runs "schedules.list". */
export const commandsOf =
  <Name extends CommandName, Beginning extends string>(
    run: (command: Name, args: JsonRecord, signal?: AbortSignal) => Promise<unknown>,
    beginning: Beginning,
  ) =>
  (action: ActionOf<Name, Beginning>, args: object = {}, signal?: AbortSignal) =>
    run(`${beginning}${action}` as Name, { ...args }, signal)

/** The names of the identifiers in a path. */
type IdsOf<Call> = Call extends `${string}{${infer Id}}${infer Rest}`
  ? (Id extends `${infer Name}:${string}` ? Name : Id) | IdsOf<Rest>
  : never

/**
 * Makes the REST calls that no command stands for, from the page itself. They name their identifiers as
 * commands do: `request('GET /access/roles/{roleId}', { roleId })`.
 */
export const requestOf =
  (transport: LoomwellTransport, always?: RequestOptions) =>
  <Call extends CommandCall['call']>(
    call: Call,
    ids?: Readonly<Record<IdsOf<Call>, unknown>>,
    body?: unknown,
    options?: RequestOptions,
  ) =>
    sendCall(transport, { call, body: () => body }, ids ?? {}, {
      encodeName: encodeURIComponent,
      ...always,
      ...options,
    })
