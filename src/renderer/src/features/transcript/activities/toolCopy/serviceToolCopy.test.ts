/*
 * Pins the wording for outside services: Google documents, Drive, Sheets, Gmail, Microsoft tools
 * and tool servers. Most cases pass one activity through a copy function and compare the whole
 * row, so an extra or missing field fails as well. Others check how reports of the same operation
 * are merged on cards and which key ties reports to one piece of work. The action matters
 * throughout: running, completed and unconfirmed calls read differently, and a failed one may have
 * no wording.
 */
import { describe, expect, test } from 'vitest'
import { collectDocActivity, collectSheetActivity } from '../googleCollections'
import type { LiveActivity } from '../liveActivity'
import { nativeActivityWorkKey } from '../nativeToolCalls'
import {
  gmailSearchActivityCopy,
  gmailStreamLabel,
  gmailToolCallActivityCopy,
} from './gmailToolCopy'
import { docsActivityCopy, driveSearchActivityCopy, sheetActivityCopy } from './googleToolCopy'
import { mcpToolCallHeaderLabel, parseMcpToolCall } from './mcpToolCopy'
import { externalToolCallActivityCopy, microsoftToolProgressLabel } from './providerToolCopy'

const call = (
  tool: string,
  action?: string,
  message = '',
  more: Partial<LiveActivity> = {},
): LiveActivity => ({
  kind: 'tool_call',
  message,
  tool,
  action,
  ...more,
})

// The detail joins the title only in the completed case: the running call carries `x` as its
// detail but shows just `Plan`.
test.each([
  [
    call('createGoogleDoc', 'running', 'Plan', { googleDocDetail: 'x' }),
    'Creating Google Doc',
    'Plan',
  ],
  [
    call('editGoogleDoc', 'completed', 'Plan', { googleDocDetail: '2 lines' }),
    'Edited Google Doc',
    'Plan · 2 lines',
  ],
  [call('readGoogleDoc', 'unconfirmed', ''), 'Google Doc read not confirmed', ''],
])('document call %#', (activity, prefix, label) => {
  expect(docsActivityCopy(activity)).toEqual({ prefix, label })
  // The same call, once failed, gets no copy, whichever of the three tools it is.
  expect(docsActivityCopy({ ...activity, action: 'failed' })).toBeUndefined()
})

test('Drive and Sheets say what was done to what', () => {
  const drive = (tool: string, action: string) =>
    driveSearchActivityCopy(call(tool, action, 'budget'))
  // The completed search of items doesn't show its query, while the unconfirmed search and the
  // import below name `budget`.
  expect(drive('searchGoogleDriveItems', 'completed')).toEqual({
    iconKey: 'googleDrive',
    label: 'Searched Drive',
    emphasis: true,
  })
  expect(drive('searchGoogleDriveDrives', 'unconfirmed')).toEqual({
    iconKey: 'googleDrive',
    prefix: 'Drive search not confirmed for',
    label: 'budget',
  })
  expect(drive('importGoogleDriveFile', 'completed')).toEqual({
    iconKey: 'googleDrive',
    prefix: 'Downloaded from Drive',
    label: 'budget',
  })
  const sheet = call('updateGoogleSheetValues', 'completed')
  expect(sheetActivityCopy(sheet)).toEqual({
    iconKey: 'googleSheets',
    label: 'Edited cells',
    emphasis: true,
  })
  // With a spreadsheet title there is something to name, so the wording moves from the label to
  // the prefix and the emphasis goes.
  expect(sheetActivityCopy({ ...sheet, spreadsheetTitle: 'Budget', sheetDetail: 'A1:B2' })).toEqual(
    { iconKey: 'googleSheets', prefix: 'Edited cells', label: 'Budget · A1:B2' },
  )
  expect(sheetActivityCopy({ ...sheet, action: 'unconfirmed' })?.label).toBe(
    'Spreadsheet action not confirmed',
  )
})

test('the cards count each completed operation on a document or spreadsheet once', () => {
  const edit = (message: string, operationId?: string) =>
    call('editGoogleDoc', 'completed', message, { googleDocId: 'd1', operationId })
  // Five edits and a read go in, three actions come out. The second report of `o1` is dropped
  // together with its title, so `Plan` stays; edits without an operation id can't be matched, so
  // both count. The running edit is left out, and the read opens no card for `d0`.
  const docs = collectDocActivity([
    call('readGoogleDoc', 'completed', 'Read', { googleDocId: 'd0' }),
    edit('Plan', 'o1'),
    edit('Renamed', 'o1'),
    edit('No id'),
    edit('No id'),
    { ...edit('Running'), action: 'running' },
  ])
  expect([...docs.keys()]).toEqual(['d1'])
  expect(docs.get('d1')).toMatchObject({
    title: 'Plan',
    actions: [{ message: 'Plan' }, { message: 'No id' }, { message: 'No id' }],
  })

  const update = (spreadsheetTitle: string) =>
    call('updateGoogleSheetValues', 'completed', '', {
      spreadsheetId: 's1',
      operationId: 'o1',
      spreadsheetTitle,
    })
  // Unlike a document, a spreadsheet takes the later title, though the repeated operation still
  // counts once.
  const sheet = collectSheetActivity([update('Old'), update('New')]).get('s1')
  expect(sheet?.title).toBe('New')
  expect(sheet?.actions).toHaveLength(1)
})

describe('Gmail', () => {
  // A known action on a known tool gives the exact wording; `failed` falls back to a general one.
  // Without an action the verb may come from the message, as for `gmail_thing`, but a contacts
  // tool stays `Fetching Contact` even if its message says `searching`.
  test.each([
    ['readGoogleMailMessage', 'unconfirmed', 'x', "Couldn't confirm reading message"],
    ['searchGoogleMailMessages', 'running', 'x', 'Searching messages'],
    ['readGoogleMailMessage', 'failed', 'x', 'Fetching Messages'],
    ['gmail_send_message', 'running', 'x', 'Sending'],
    ['gmail_thing', undefined, 'Searching mail', 'Searching'],
    ['google_contacts_search', undefined, 'searching', 'Fetching Contact'],
  ])('%s (%s) saying "%s" reads "%s"', (tool, action, message, label) => {
    expect(gmailToolCallActivityCopy(call(tool, action, message))).toEqual({
      iconKey: 'gmail',
      prefix: 'Gmail',
      label,
    })
  })

  test('a verb counts only where a word begins', () => {
    // `resend` contains `send`, but not at the start of a word, so the general wording remains.
    expect(gmailStreamLabel('gmail_resend_message', '')).toBe('Fetching')
    expect(gmailStreamLabel('gmail_update', '')).toBe('Drafting')
  })

  test('a search shows what it looks for', () => {
    const search = (action: string, message: string) =>
      gmailSearchActivityCopy(call('searchGoogleMailMessages', action, message))
    // The query is shown without its surrounding spaces.
    expect(search('completed', ' invoices ')).toEqual({
      iconKey: 'gmail',
      prefix: 'Search Gmail',
      label: 'invoices',
    })
    expect(search('unconfirmed', 'invoices')?.prefix).toBe("Couldn't confirm Gmail search for")
    // A running search whose message only repeats the tool's name has no query to show.
    expect(search('running', 'searchGoogleMailMessages')).toBeUndefined()
  })
})

describe('tools that only their provider is known of', () => {
  // The first two cases differ only in their message, which is part of the seed. With two
  // wordings, the index is 1 if the seed has an odd number of odd character codes:
  // `searchNotionPages:` has 11 and gives `Pulling`, and the message adds 9, so 20 give
  // `Fetching`. Sheets has a single template, so its wording can't vary.
  test.each([
    [call('searchNotionPages', undefined, 'Searching Notion'), 'Fetching from Notion', 'notion'],
    [call('searchNotionPages'), 'Pulling from Notion', 'notion'],
    [call('copyGoogleSheet'), 'Using Google Sheets', 'google-sheets'],
    [call('composeOutlook'), 'Preparing Outlook email', 'composeOutlook'],
    [
      call('readMicrosoftSharePointFile', 'completed', 'Budget.xlsx'),
      'Read SharePoint file: Budget.xlsx',
      'sharepoint:readMicrosoftSharePointFile:Read SharePoint file: Budget.xlsx',
    ],
    [
      call('readMicrosoftSharePointFile', 'running'),
      'Reading SharePoint file',
      'sharepoint:readMicrosoftSharePointFile:Reading SharePoint file',
    ],
    [
      call('SharePointThing'),
      'Working in SharePoint',
      'sharepoint:SharePointThing:Working in SharePoint',
    ],
  ])('%#: %o', (activity, label, matchedBy) => {
    expect(externalToolCallActivityCopy(activity)).toMatchObject({ label, matchedBy })
  })

  test('the most special provider wins, and an unknown one has no copy', () => {
    // Gmail's prefix `searchGoogle` fits this name too; Drive wins only by standing earlier in the
    // list.
    expect(externalToolCallActivityCopy(call('searchGoogleDriveItems'))?.iconKey).toBe(
      'googleDrive',
    )
    // No Google provider contains this name, so the prefix alone makes it a Gmail tool.
    expect(externalToolCallActivityCopy(call('searchGooglePlaces'))?.iconKey).toBe('gmail')
    expect(externalToolCallActivityCopy(call(''))).toBeUndefined()
    expect(externalToolCallActivityCopy(call('constructor'))).toBeUndefined()
  })

  test('the progress line', () => {
    const progress = (tool: string, action: string) =>
      microsoftToolProgressLabel(call(tool, action))
    expect(progress('listMicrosoftMailMessages', 'running')).toBe('Listing Outlook messages')
    // An unconfirmed call is over as well, so it no longer says `Listing`.
    expect(progress('listMicrosoftMailMessages', 'unconfirmed')).toBe('Working')
    expect(progress('uploadMicrosoftSharePointFile', 'running')).toBe('Uploading SharePoint file')
    // Slack is a known provider, yet the progress line covers only Outlook and SharePoint tools.
    expect(progress('slackPost', 'completed')).toBeUndefined()
  })
})

describe('tool servers', () => {
  // 32 hex digits, partly in capitals, because the test for such a server ignores case.
  const workflowServer = `mcp_workflow_${'0A'.repeat(16)}`
  // A digest at the end of a server's name is cut off, but one at the end of a workflow tool's
  // name replaces the label with `Connected tool`. An empty tool name gives `tool call`, which the
  // header leaves out. `mcp___x` has no server between its underscores, so the whole name is read
  // as words.
  test.each([
    ['mcp_github_1a2b3c4d__create_issue', 'Github', 'Create issue', 'Github · Create issue'],
    [`${workflowServer}__lookup_customer_0a1b2c3d`, 'MCP', 'Connected tool', 'Connected tool'],
    [`${workflowServer}__lookup_customer`, 'MCP', 'Lookup customer', 'Lookup customer'],
    ['mcp_google-maps__', 'Google Maps', 'tool call', 'Google Maps'],
    ['search_web', 'MCP', 'Search web', 'Search web'],
    ['getPullRequest', 'MCP', 'Get Pull Request', 'Get Pull Request'],
    ['mcp___x', 'MCP', 'Mcp x', 'Mcp x'],
  ])('%s', (tool, prefix, label, header) => {
    expect(parseMcpToolCall(tool)).toEqual({ prefix, label })
    // The message `MCP` is what admits the activity; with no server or tool name attached, the
    // wire name is parsed.
    expect(mcpToolCallHeaderLabel(call(tool, undefined, 'MCP'))).toBe(header)
  })

  test('a name of underscores alone has no copy', () => {
    // Once the underscores are turned into spaces and trimmed, nothing is left to show.
    expect(parseMcpToolCall('__')).toBeUndefined()
    expect(mcpToolCallHeaderLabel(call('github', undefined, 'Something else'))).toBeUndefined()
  })
})

// The key joins a family of tools with the call id, so reports of one call meet in one entry.
// `composeGmail` needs an action for that, while `readDocument` does without; a null call id gives
// no key.
test.each([
  [{ tool: 'readDocument', call_id: 'c1' }, 'native-read:c1'],
  [{ tool: 'composeGmail', call_id: 'c1', action: 'running' }, 'native-google:c1'],
  [{ tool: 'composeGmail', call_id: 'c1' }, undefined],
  [
    { tool: 'readMicrosoftSharePointFile', call_id: 'c1', action: 'running' },
    'native-sharepoint:c1',
  ],
  [{ tool: 'editWorkflow', call_id: 'c1', action: 'running' }, 'native-workflow:c1'],
  [{ tool: 'readDocument', call_id: null }, undefined],
  [{ tool: 'constructor', call_id: 'c1', action: 'running' }, undefined],
])('reports of %o update the work %s', (payload, key) => {
  expect(nativeActivityWorkKey(payload)).toBe(key)
})
