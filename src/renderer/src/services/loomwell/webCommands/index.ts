/*
 * Joins the families into one ordered list and hands each command, with its transport, arguments
 * and signal, to the first family that knows its name.
 */
import type { WebCommands } from '../transport'
import {
  invokeAiProvidersBrowserCommand,
  invokeGoogleOAuthBrowserCommand,
  invokeMicrosoftOAuthBrowserCommand,
} from './administration'
import {
  invokeAgentCatalogBrowserCommand,
  invokeBackgroundRunBrowserCommand,
  invokeBuilderBrowserCommand,
} from './agents'
import { invokeChatBrowserCommand } from './chat'
import type { CommandFamily } from './family'
import {
  invokeClassificationBrowserCommand,
  invokeHistoryBrowserCommand,
  invokeKnowledgeBrowserCommand,
} from './knowledge'
import { invokeScheduleBrowserCommand, invokeWorkspaceBrowserCommand } from './workspace'

/**
 * The first match wins, so the name patterns should not overlap: the catalog of agents leaves out
 * `builder_` and `run_` names, which later families take.
 */
export const families: readonly CommandFamily[] = [
  invokeKnowledgeBrowserCommand,
  invokeHistoryBrowserCommand,
  invokeClassificationBrowserCommand,
  invokeChatBrowserCommand,
  invokeAgentCatalogBrowserCommand,
  invokeBuilderBrowserCommand,
  invokeBackgroundRunBrowserCommand,
  invokeScheduleBrowserCommand,
  invokeAiProvidersBrowserCommand,
  invokeGoogleOAuthBrowserCommand,
  invokeMicrosoftOAuthBrowserCommand,
  invokeWorkspaceBrowserCommand,
]

/**
 * Runs a named command where there is no main process to run it: on a web page. The last family refuses
 * what none of them knows.
 */
export const runWebCommand: WebCommands = (transport, command, args, signal) => {
  // The fallback does not know the name either, so it rejects with its own refusal and sends
  // nothing.
  const family = families.find(({ knows }) => knows(command)) ?? invokeWorkspaceBrowserCommand
  return family(transport, command, args, signal)
}
