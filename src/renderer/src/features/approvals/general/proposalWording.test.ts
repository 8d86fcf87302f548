/*
 * Checks the sentence that a raw proposal ends up with, by running it through readProposal and
 * then sentenceFor. The rows hold tool name, intent, preview and expected sentence, and lean on
 * the edge cases: blank names, missing paths and a summary with its own punctuation.
 */
import { expect, it } from 'vitest'
import type { ChangeProposal } from '../changeProposal'
import { readProposal, sentenceFor } from './proposalWording'

/**
 * The blanks around the name must be gone from the expected sentence.
 */
const scout = { requester_display_name: ' Scout ' }
const onPaths = (...affected_paths: string[]) => ({ affected_paths })

// An empty affected_paths still wins over source_path, which is why that createDocument row
// expects "the selected path" and not "a".
it.each<[string, object, object, string]>([
  ['createGoogleDoc', {}, {}, 'The agent wants to perform this exact action: create Google Doc.'],
  ['mcp_drive__list-all', {}, {}, 'The agent wants to perform this exact action: list all.'],
  ['x', {}, { summary: 'Send it!' }, 'The agent wants to perform this exact action: Send it!'],
  [
    'x',
    scout,
    { manifest: { mcp_server: 'Notion', mcp_tool: 'create_page' } },
    'Scout wants to perform this exact action: Notion create_page.',
  ],
  ['movePath', onPaths('a', 'b'), {}, 'The agent wants to move a to b.'],
  ['movePath', onPaths('a'), {}, 'The agent wants to move a.'],
  [
    'createDocument',
    { affected_paths: [], source_path: 'a' },
    {},
    'The agent wants to write to the selected path.',
  ],
  [
    'deleteWorkflow',
    {},
    { workflow: { title: ' Weekly ' } },
    'The agent wants to delete a Workflow: Weekly.',
  ],
  [
    'launchAgentRun',
    { background_launch: { agent_name: ' ', agent_selector: ' researcher ' } },
    {},
    'The Main Agent wants to launch researcher for this exact delegated task.',
  ],
])('says what %s with %j does', (tool_name, intent_json, preview_json, sentence) => {
  // No row sets the proposal's own intent or a surface, so the operation's name alone decides
  // whether it counts as a knowledge change.
  const proposal: ChangeProposal = {
    id: 'P',
    conversation_id: 'C',
    turn_id: 'T',
    state: 'pending_human',
    tool_name,
    intent_json,
    preview_json,
  }
  expect(sentenceFor(readProposal(proposal))).toBe(sentence)
})
