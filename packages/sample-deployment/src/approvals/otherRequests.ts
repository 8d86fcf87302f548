/*
 * Builds sample approval requests for a rule, a text edit, local commands and files, an online
 * document, an agent run, a workflow and an external tool. Each maker returns an `ask` that fills
 * the general card through `proposalFor`, mostly from fixed texts. Only `edit` has a `carryOut`;
 * for the others nothing happens here after a Yes.
 */
import { selectorOf } from '../data/agents.ts'
import { actorOf } from '../data/knowledge/store.ts'
import { newId, stableId } from '../ids.ts'
import { sha256 } from '../sha256.ts'
import { draftsOf } from './drafts.ts'
import type { MakeRequest } from './knowledgeRequests.ts'
import { proposalFor, RULE_TOOL } from './proposal.ts'

const rule: MakeRequest = () => ({
  ask: (blank) => {
    // The intent passed below is empty, so it ends up holding just the tool name, and the text
    // appears only in the preview.
    const text = 'Prices in documents for resellers may change by 5 percent at most.'
    return proposalFor(blank, RULE_TOOL, {}, { exact: true, text })
  },
})

/** One word replaced everywhere, one sentence once. */
const edit: MakeRequest = ({ data: { knowledge } }, user) => {
  const { names } = draftsOf(knowledge, user)
  const operations = [
    { search: 'Alba', replace: 'Alba 2', replace_all: true },
    { search: 'free in the register', replace: 'ours since Monday', replace_all: false },
  ]
  // Each operation works on the result of the one before, so their order matters. `replaceAll`
  // does not search its own output: 'Alba, Alba' becomes 'Alba 2, Alba 2' and stops there.
  // `replace` with a string changes only the first match, and a text that is not found leaves the
  // content as it was.
  const resulting_content = operations.reduce(
    (text, { replace, replace_all, search }) =>
      replace_all ? text.replaceAll(search, replace) : text.replace(search, replace),
    names.content,
  )
  return {
    ask: (blank) =>
      proposalFor(
        blank,
        'editDocument',
        { affected_paths: [names.path], surface: 'loomwell' },
        { operations, resulting_content },
        { intent: 'content', preview_kind: 'content', base_revision: names.revision },
      ),
    // Commits the text worked out above, the same one that the preview holds, instead of applying
    // the operations again.
    carryOut: () => knowledge.commit(names, resulting_content, actorOf(user), { source: 'agent' }),
  }
}

const command: MakeRequest = () => ({
  ask: (blank) => {
    const text = 'du -h Photos/*.jpg | sort -h | tail -n 3'
    const summary = 'Run a command in your folder'
    // The command stands twice, as a field of its own and under `arguments`; both come from `text`
    // so that they cannot differ.
    const preview = { local_effect: true, exact: true, summary, command: text }
    return proposalFor(blank, 'localRunCommand', {}, { ...preview, arguments: { command: text } })
  },
})

const localEdit: MakeRequest = () => ({
  ask: (blank) => {
    // The digest includes a final line break that `old_text` lacks, so it is not simply the digest
    // of that field.
    const given = {
      path: 'Notes/packing.md',
      old_text: 'Two lamps a box',
      new_text: 'One lamp a box',
      expected_sha256: sha256('Two lamps a box\n'),
    }
    const summary = 'Edit packing.md in your folder'
    const preview = { local_effect: true, exact: true, summary, ...given, arguments: given }
    return proposalFor(blank, 'localEdit', {}, preview)
  },
})

/** The computer has not said yet what exactly would happen, so nobody can allow it. */
const vague: MakeRequest = () => ({
  ask: (blank) => {
    const summary = 'Delete packing.md in your folder'
    // Has no `exact`, unlike the other local previews; that absence is what sets this request
    // apart.
    const preview = { local_effect: true, summary, arguments: { path: 'Notes/packing.md' } }
    return proposalFor(blank, 'localDelete', {}, preview)
  },
})

/**
 * The account is that of the person for whom the request is made. The second edit has an empty
 * `replace`, which takes the found words out.
 */
const googleDoc: MakeRequest = (_office, user) => ({
  ask: (blank) =>
    proposalFor(
      blank,
      'editGoogleDoc',
      { requester_display_name: 'Analyst' },
      {
        google_doc_edit: {
          document_title: 'Resellers',
          document_id: stableId('google resellers').replaceAll('-', ''),
          tab_title: 'Prices',
          tab_id: 't.0',
          account_email: user.email,
          edits: [
            { find: '99 euro', replace: '98 euro', replace_all: true },
            { find: ' (draft)', replace: '', replace_all: false },
          ],
        },
      },
    ),
})

const launch: MakeRequest = ({ data }) => ({
  ask: (blank) => {
    // Looked up when asking and not when the request is made, so the agents of that moment count.
    // If there are none, a fixed name and selector are used.
    const agent = data.agents[0]
    const background_launch = {
      agent_name: agent?.name ?? 'Researcher',
      agent_selector: agent ? selectorOf(agent) : 'researcher',
      idempotency_key: newId(),
    }
    const task = 'Compare the two offers for light modules'
    return proposalFor(blank, 'launchAgentRun', { background_launch, task }, { task })
  },
})

const workflow: MakeRequest = () => ({
  ask: (blank) => proposalFor(blank, 'deleteWorkflow', {}, { workflow: { title: 'Weekly stock' } }),
})

const outside: MakeRequest = () => ({
  ask: (blank) => {
    // Server and tool are also the two parts of the tool name passed below, so they have to be
    // changed together.
    const manifest = { mcp_server: 'linear', mcp_tool: 'create_issue', exact: true }
    const given = { title: 'Order 200 lenses', team: 'Operations', priority: 2 }
    return proposalFor(blank, 'mcp_linear__create_issue', {}, { manifest, arguments: given })
  },
})

export const otherRequests = {
  rule,
  edit,
  command,
  'local edit': localEdit,
  vague,
  'google doc': googleDoc,
  launch,
  'delete workflow': workflow,
  outside,
} satisfies Record<string, MakeRequest>
