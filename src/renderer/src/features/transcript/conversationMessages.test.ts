/*
 * These tests feed small stored conversations through `conversationMessagesForUi` and check which
 * messages survive and what each one carries. The helpers fill in the required fields, so a case
 * names just what matters to it. Much of the input is damaged on purpose, to hold the rule that a
 * bad entry costs only itself and not the list or the chat around it. The reading of origins and
 * the choice of a search scene are checked on their own.
 */
import { expect, test } from 'vitest'
import type {
  ChatConversation,
  ChatConversationMessage,
} from '@renderer/services/loomwell/chatConversation'
import { conversationMessagesForUi, normalizeOriginRef } from './conversationMessages'
import { sceneForConversation, sceneForPrompt } from './searchScenes'

/**
 * The spread comes last, so a case can override any default, including the role.
 */
const stored = (message: Partial<ChatConversationMessage>): ChatConversationMessage => ({
  id: 'message',
  role: 'assistant',
  content: '',
  ...message,
})
const conversation = (
  messages: readonly ChatConversationMessage[],
  more: Partial<ChatConversation> = {},
): ChatConversation => ({ id: 'C', title: 'Notes', updated_at: '', messages, ...more })

/**
 * Gives the first shown message, or undefined where the message was left out, which is why some
 * cases read it with `?.`.
 */
const shown = (message: Partial<ChatConversationMessage>) =>
  conversationMessagesForUi(conversation([stored(message)]))[0]

test('a transcript leaves out compaction notices, blank questions and unknown roles', () => {
  const messages = [
    stored({ id: 'blank', role: 'user', content: ' \n' }),
    stored({ id: 'notice', role: 'system', origin: 'compaction', content: 'Compacted' }),
    stored({ id: 'tool', role: 'tool', content: '{}' }),
    stored({ id: 'system', role: 'system', content: 'Welcome' }),
    stored({ id: 'answer', content: 'Hello' }),
  ]
  const shown = conversationMessagesForUi(conversation(messages))
  expect(shown.map(({ id }) => id)).toEqual(['system', 'answer'])
  // Both conversations have the title Notes and differ only in their messages, so the scene
  // depends on the messages too.
  expect(sceneForConversation(conversation(messages))).toBe('portfolio')
  expect(sceneForConversation(conversation([]))).toBe('portfolio-meeting')
})

test.each([
  { content: 'Half an answer <tool_call x', completion_status: 'incomplete', error_details: 'x' },
  { content: 'Half an answer ', error_details: null },
])('%o shows what there is of the answer', (message) => {
  // The first case has error details as well, but an incomplete answer keeps its own text, without
  // the tool call that was cut off. The second has no status, so the expected note is undefined.
  expect(shown(message)).toMatchObject({
    text: 'Half an answer ',
    statusNote: message.completion_status && 'Incomplete response recovered',
  })
})

test('what a deployment stored oddly leaves the rest of a chat readable', () => {
  // Parsed from JSON because the result has type `any`, which lets shapes through that the
  // declared types would refuse.
  const odd = JSON.parse(`{
    "quick_actions": ["Go on", 7, null],
    "quick_actions_status": "complete",
    "attachments": [null, { "id": "a", "status": "ready" }],
    "error_details": { "code": "overloaded" }
  }`)
  expect(shown(odd)).toMatchObject({ quickActions: ['Go on'], attachments: [{ id: 'a' }] })
  const presentations = JSON.parse('{ "turn_presentations": [null] }')
  // The null and the message without content both fail the check for a readable message, so one of
  // three is left.
  const messages = [...JSON.parse('[null, { "id": "m", "role": "user" }]'), stored({})]
  expect(conversationMessagesForUi(conversation(messages, presentations))).toHaveLength(1)
})

test('a failed answer says why, in words for people', () => {
  const failed = {
    completion_status: 'failed',
    error_details: 'Traceback (most recent call last):',
  }
  expect(shown(failed)?.text).toBe(
    'The agent couldn’t finish because an internal error interrupted the run.',
  )
})

// The move ends at `b/a.md`, the path of the reindexed document, so that entry is replaced where
// it stands. `c.md` stays as it is, and `d.md` matches nothing and goes to the end.
test('a document changed in the background shows in place of the move that left it there', () => {
  const message = shown({
    activities: [
      { type: 'file_change', action: 'moved', path: 'a.md', destination_path: 'b/a.md' },
      { type: 'file_change', action: 'created', path: 'c.md' },
    ],
    background_documents: [
      { action: 'reindexed', canonical_path: 'b/a.md' },
      { action: 'edited', canonical_path: 'd.md' },
    ],
  })
  expect(message?.fileChanges).toMatchObject([
    { action: 'reindexed', path: 'b/a.md', filename: 'a.md' },
    { action: 'created', path: 'c.md' },
    { action: 'edited', path: 'd.md' },
  ])
})

// Of four images one is left: the others have a relative `attachUrl`, a blank id, or are null. A
// width of 640.5 rounds to 641 and a height of -3 becomes 0.
test('images without a web address of their own are left out, unknown sizes are 0', () => {
  const image = {
    id: '1',
    thumbnailUrl: 'https://a.example/t',
    attachUrl: 'https://a.example/a',
    sourceUrl: 'https://a.example/s',
    alt: 'A lamp',
    width: 640.5,
    height: -3,
  }
  const images = [image, { ...image, attachUrl: '/a' }, { ...image, id: ' ' }, null]
  expect(shown({ image_results: images })?.imageResults).toEqual([
    { ...image, photographer: '', width: 641, height: 0 },
  ])
})

// Lists that end up empty differ on purpose: attachments and generated documents stay as empty
// lists, while file changes become undefined. Quick actions wait for the status `complete`, though
// the status itself is passed on.
test('what is not ready to be shown is left out of its list, not the list', () => {
  expect(
    shown({
      attachments: [
        {
          kind: 'loomwell_document',
          document_id: 'D',
          status: 'uploading',
          path: 'a.md',
          filename: 'a.md',
          content_type: 'text/markdown',
          size_bytes: 1,
        },
      ],
      generated_documents: [{ type: 'email_draft' }, null],
      background_documents: [{ action: 'edited' }, null],
      quick_actions: ['Go on'],
      quick_actions_status: 'generating',
      feedback: 'sideways',
    }),
  ).toMatchObject({
    attachments: [],
    generatedDocuments: [],
    fileChanges: undefined,
    quickActions: [],
    quickActionsStatus: 'generating',
    feedback: undefined,
  })
})

test('each message carries the work of its own turn', () => {
  // One turn names both its question and its answer, so both messages get the same presentation.
  // The copy names the same two and loses, because the first entry wins.
  const turn = { presentation_id: 'P', user_message_id: 'question', assistant_message_id: 'answer' }
  const messages = [
    stored({ id: 'question', role: 'user', content: 'Why?' }),
    stored({ id: 'answer', content: 'So.' }),
    stored({ id: 'other' }),
  ]
  const presentations = [turn, { ...turn, presentation_id: 'copy' }]
  expect(
    conversationMessagesForUi(conversation(messages, { turn_presentations: presentations })).map(
      ({ turnPresentation }) => turnPresentation?.presentation_id,
    ),
  ).toEqual(['P', 'P', undefined])
})

// A run without its workflow is not enough for a reference. With a schedule beside it the schedule
// is used, trimmed, and without one the result is null.
test.each([
  [undefined, null],
  [{ workflow_run_id: 'R' }, null],
  [
    { workflow_run_id: 'R', schedule_id: ' S ' },
    { scheduleId: 'S', title: '' },
  ],
  [
    { workflow_run_id: 'R', workflow_id: 'W', version_number: 3, title: 'Weekly' },
    { workflowRunId: 'R', workflowId: 'W', versionNumber: 3, title: 'Weekly' },
  ],
])('the origin %o reads as %o', (origin, ref) => expect(normalizeOriginRef(origin)).toEqual(ref))

test.each([
  ['Notes on raising CAPITAL', 'investor-meeting'],
  ['How the team develops', 'portfolio-meeting'],
  ['', 'portfolio'],
])('the prompt "%s" searches in the scene %s', (prompt, scene) => {
  expect(sceneForPrompt(prompt)).toBe(scene)
})
