import { formQuery } from '@shared/loomwellProtocol'
import {
  parseEventPage,
  parseProposalDecisionResponse,
  parseRun,
  parseRunList,
  parseRuns,
} from '../agentRuns/answers'
import { commandFamily, type WebRules } from './family'

/** Whatever else the arguments hold, the request carries their `body`. */
const bodyAsGiven: WebRules = { body: ({ body }) => body }

export const invokeAgentCatalogBrowserCommand = commandFamily({
  names: /^loomwell_agent_(?!builder_|commit_group_|run_)/,
  refusal: 'Unknown Agent command: ',
  rules: bodyAsGiven,
})

/** These read on to the newest event, wherever that is by then. */
const builderEvents: WebRules = {
  query: ({ afterSeq }) => formQuery({ after_seq: Number(afterSeq ?? 0) }),
}

export const invokeBuilderBrowserCommand = commandFamily({
  names: /^loomwell_(agent_)?builder_chat_/,
  refusal: 'Unknown Builder command: ',
  rules: bodyAsGiven,
  differences: {
    loomwell_builder_chat_events: builderEvents,
    loomwell_agent_builder_chat_events: builderEvents,
  },
})

/** Most of them answer the run that they are about. */
export const invokeBackgroundRunBrowserCommand = commandFamily({
  names: /^loomwell_background_run_/,
  refusal: 'Unknown background Run command: ',
  rules: { ...bodyAsGiven, result: parseRun },
  differences: {
    loomwell_background_run_list: { result: parseRunList },
    loomwell_background_run_conversation: { result: parseRuns },
    loomwell_background_run_events: { result: parseEventPage },
    loomwell_background_run_proposal_decision: { result: parseProposalDecisionResponse },
  },
})
