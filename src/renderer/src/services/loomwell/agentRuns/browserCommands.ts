/*
 * Sends a named background run command through requestCommand and admits its answer with the
 * parser that belongs to the name.
 */
import { requestCommand } from '../requestCommand'
import type { WebCommands } from '../transport'
import {
  parseEventPage,
  parseProposalDecisionResponse,
  parseRun,
  parseRunList,
  parseRuns,
} from './answers'

/**
 * A new command needs its entry here before it can be sent. Being a Map, it finds nothing for
 * inherited names such as "constructor".
 */
const admit = new Map<string, (answer: unknown) => unknown>([
  ['loomwell_background_run_list', parseRunList],
  ['loomwell_background_run_get', parseRun],
  ['loomwell_background_run_conversation', parseRuns],
  ['loomwell_background_run_events', parseEventPage],
  ['loomwell_background_run_steer', parseRun],
  ['loomwell_background_run_stop', parseRun],
  ['loomwell_background_run_clear', parseRun],
  ['loomwell_background_run_decision', parseRun],
  ['loomwell_background_run_proposal_decision', parseProposalDecisionResponse],
])

/** The commands of background runs on a web page, for callers that name them. */
export const invokeBackgroundRunBrowserCommand: WebCommands = async (
  transport,
  command,
  ...rest
) => {
  // Looked up before the request, so an unknown name throws without sending anything.
  const parse = admit.get(command)
  if (!parse) throw new Error(`Unknown background Run command: ${command}`)
  return parse(await requestCommand(transport, command, ...rest))
}
