/*
 * Checks which drafts count as commands, which names are suggested while typing, and which words a
 * failure gets. The functions keep no state, so each row of a table stands for itself.
 */
import { LoomwellHttpError } from '@renderer/services/loomwell/transport'
import { expect, it } from 'vitest'
import {
  describeChatCommandError,
  matchChatCommandSuggestions,
  parseChatCommand,
} from './chatCommands'

it.each([
  [' /thinking\n', '/thinking', ''],
  ['/compact', '/compact', ''],
  [
    '  /compact  keep the names\nand\n\nthe dates \n',
    '/compact',
    'keep the names\nand\n\nthe dates',
  ],
])('takes %j for a command', (draft, name, argText) => {
  expect(parseChatCommand(draft)).toEqual({ name, argText })
})

// The first has words after a command that takes none, the second runs on without a space, and the
// third differs in case.
it.each(['/thinking about it', '/compactfoo', '/Compact', '/', 'a /compact', ''])(
  'sends %j as a message',
  (draft) => expect(parseChatCommand(draft)).toBeNull(),
)

// Only space before the name is ignored. One after it ends the suggestions, since no name begins
// with '/compact '.
it.each([
  ['/', ['/thinking', '/compact']],
  ['  /th', ['/thinking']],
  ['/compact', ['/compact']],
  ['/compact ', []],
  ['/compact\n', []],
  ['/x', []],
  ['', []],
])('suggests for %j %j', (draft, names) => {
  expect(matchChatCommandSuggestions(draft).map(({ name }) => name)).toEqual(names)
})

const http = (status: number, message = 'no') => new LoomwellHttpError(message, undefined, status)
/**
 * One character above the limit of 2000.
 */
const long = 'a'.repeat(2001)

// Some rows break two rules and so fix the order of the checks: characters come before tags, and
// tags before length. A message from the deployment is shown for 409, but not for 502, where it
// may be a page of markup.
it.each<[failure: unknown, instructions: string | undefined, words: string]>([
  [http(422), 'a\0</user_instructions>', 'contain characters'],
  [http(422), 'a\x85', 'contain characters'],
  [http(422), '< / CONTEXT_RESET_HANDOFF >', 'a reserved tag'],
  [http(422), `<user_instructions>${long}`, 'too long — keep them under 2000 characters.'],
  [http(422), 'a\tb\r\n', 'rejected those instructions'],
  [http(422), undefined, 'rejected those instructions'],
  [http(404), undefined, 'no longer available'],
  [http(0), undefined, "Couldn't reach Loomwell."],
  [new TypeError('Failed to fetch'), undefined, "Couldn't reach Loomwell."],
  [http(502, '<html>'), undefined, 'could not run that command right now'],
  [http(409, ' A compaction runs. '), undefined, 'A compaction runs.'],
  [new Error('Start a conversation first.'), undefined, 'Start a conversation first.'],
  [new Error(' '), undefined, 'Unable to run that command.'],
  ['offline', undefined, 'Unable to run that command.'],
])('words %s for %j', (failure, instructions, words) => {
  expect(describeChatCommandError(failure, instructions)).toContain(words)
})
