/*
 * Reads a raw proposal into plain values and words these as one sentence. readProposal comes first
 * and does all the reading of unchecked JSON that decides names, tasks and paths; sentenceFor
 * takes its result and tries the special cases before the general ones. The same result also feeds
 * the exact preview and the outside call of this folder, so a change to how a value is read
 * reaches further than the wording.
 */
import { type JsonRecord, recordOf, textOf } from '@shared/json/records'
import type { ChangeProposal } from '../changeProposal'

/**
 * Membership alone makes a proposal a knowledge change, even if neither its intent nor its surface
 * says so. Only a local effect overrules it.
 */
const KNOWLEDGE_OPERATIONS: ReadonlySet<string> = new Set([
  'createDirectory',
  'createDocument',
  'replaceDocument',
  'editDocument',
  'resolveDocumentConflict',
  'movePath',
  'copyPath',
  'deletePath',
  'restorePath',
  'adoptDocumentImages',
  'insertImageIntoDocument',
  'downloadImage',
  'saveOutput',
])

/**
 * Blank text becomes undefined, so that ?? moves on to the next candidate: an agent_name of " "
 * gives way to an agent_selector of " researcher ", which is read as "researcher".
 */
const filled = (value: unknown): string | undefined => textOf(value)?.trim() || undefined
/**
 * Only tests the value. What a filter keeps by it is still untrimmed, unlike what filled returns.
 */
const isFilled = (value: unknown): value is string => filled(value) !== undefined

/** A proposal as the general card reads it; what is no record counts as an empty one. */
export interface ReadProposal {
  tool: string
  operation: string
  intent: JsonRecord
  preview: JsonRecord
  isKnowledgeChange: boolean
  /** A sub-agent asks, of whose action there may be one sentence only. */
  isOfSubagent: boolean
  /** The agent that asks, if it is named. */
  requester?: string
  /** The agent that is to be launched. */
  launched?: string
  /** What it is to do; more than one when the proposal is at odds with itself. */
  tasks: readonly string[]
  /**
   * The order matters: sentenceFor takes the first as the source and the second as the
   * destination.
   */
  paths: readonly string[]
  /** There are more of them than can be shown. */
  hasUnreadablePath: boolean
}

export function readProposal(proposal: ChangeProposal): ReadProposal {
  const { tool_name: tool } = proposal
  const intent = recordOf(proposal.intent_json)
  const preview = recordOf(proposal.preview_json)
  const operation = textOf(intent.operation) ?? tool
  const launch = recordOf(intent.background_launch)
  const { affected_paths: affected, source_path, destination_path } = intent
  // Any array wins, even an empty one; source and destination count only when there is no array.
  const paths: unknown[] = Array.isArray(affected) ? affected : [source_path, destination_path]
  // Equal tasks collapse into one, so more than one left means that the places naming the task
  // disagree. A path of null or undefined is merely absent, while one such as 7 marks the proposal
  // as having an unreadable path.
  return {
    tool,
    operation,
    intent,
    preview,
    isKnowledgeChange:
      preview.local_effect !== true &&
      (proposal.intent === 'content' ||
        intent.surface === 'loomwell' ||
        KNOWLEDGE_OPERATIONS.has(operation)),
    isOfSubagent: proposal.intent === 'background_controlled_action',
    requester: filled(intent.requester_display_name),
    launched: filled(launch.agent_name) ?? filled(launch.agent_selector),
    tasks: [...new Set([preview.task, intent.task, launch.task].filter(isFilled))],
    paths: paths.filter(isFilled),
    hasUnreadablePath: paths.some((path) => typeof (path ?? '') !== 'string'),
  }
}

/** "createGoogleDoc" and "mcp_drive__create-google_doc" as words. */
const humanizeOperation = (operation: string): string =>
  operation
    .replace(/^mcp_[^_]+__/, '')
    .replace(/([a-z0-9])([A-Z])/g, '$1 $2')
    .replace(/[_-]+/g, ' ')
    .trim() || 'the selected action'

/**
 * Each entry completes "... wants to". The second path may be missing: movePath with "a" and "b"
 * gives "move a to b", with "a" alone "move a". Knowledge operations without an entry are worded
 * as writing to the first path.
 */
const SENTENCES = new Map<string, (first: string, second?: string) => string>([
  ['createDirectory', (path) => `create a directory at ${path}`],
  ['movePath', (from, to) => `move ${from}${to ? ` to ${to}` : ''}`],
  ['copyPath', (from, to) => `copy ${from}${to ? ` to ${to}` : ''}`],
  ['deletePath', (path) => `delete ${path}`],
  ['restorePath', (path) => `restore ${path}`],
  ['adoptDocumentImages', (path) => `change an image at ${path}`],
  ['insertImageIntoDocument', (path) => `change an image at ${path}`],
  ['downloadImage', (path) => `change an image at ${path}`],
  ['saveOutput', (path) => `save output to ${path}`],
  ['createWorkflow', () => 'create a Workflow Draft'],
  ['editWorkflow', () => 'edit a Workflow Draft'],
  ['replaceWorkflow', () => 'replace a Workflow Draft'],
])

/** What the agent wants, as one sentence. */
export function sentenceFor(read: ReadProposal): string {
  // The launch, Google Doc and Workflow deletion cases have to come before the test for a
  // knowledge change, which would otherwise give them a general wording.
  const { tool, operation, preview, launched, paths } = read
  const actor = read.requester ?? 'The agent'
  if (operation === 'launchAgentRun' && launched)
    return `The Main Agent wants to launch ${launched} for this exact delegated task.`
  if (tool === 'editGoogleDoc' && preview.google_doc_edit)
    return `${actor} wants to edit this Google Doc.`
  if (operation === 'deleteWorkflow') {
    const title = filled(recordOf(preview.workflow).title)
    return `${actor} wants to delete a Workflow${title ? `: ${title}` : ''}.`
  }
  if (!read.isKnowledgeChange) {
    const summary = summaryOf(read)
    // A full stop is added only where the summary doesn't end a sentence itself: "Send it!" stays
    // as it is.
    return `${actor} wants to perform this exact action: ${summary}${/[.!?]$/.test(summary) ? '' : '.'}`
  }
  const [first = 'the selected path', second] = paths
  const wish = SENTENCES.get(operation)?.(first, second) ?? `write to ${first}`
  return `${actor} wants to ${wish}.`
}

/**
 * Prefers a given summary, then the server and tool names, then the operation put into words. A
 * manifest replaces the preview as the source altogether, so a summary beside it in the preview is
 * not used.
 */
function summaryOf({ operation, preview }: ReadProposal): string {
  const { summary, mcp_server, mcp_tool } = recordOf(preview.manifest ?? preview)
  if (typeof summary === 'string') return summary
  if (typeof mcp_tool !== 'string') return humanizeOperation(operation)
  return typeof mcp_server === 'string' && mcp_server ? `${mcp_server} ${mcp_tool}` : mcp_tool
}
