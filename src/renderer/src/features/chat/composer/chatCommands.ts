import { isUnreachable, LoomwellHttpError } from '@renderer/services/loomwell/transport'

/** An instruction to the program, typed in place of a message. */
export interface ChatCommand {
  name: string
  acceptsArgument: boolean
  describe: (state: { thinkingVisible: boolean }) => string
}

/** In the order in which they are suggested. */
const chatCommands = [
  {
    name: '/thinking',
    acceptsArgument: false,
    describe: ({ thinkingVisible }) => `toggle thinking ${thinkingVisible ? 'off' : 'on'}`,
  },
  {
    name: '/compact',
    acceptsArgument: true,
    describe: () => 'summarize the conversation now (optional: extra instructions)',
  },
] as const satisfies ChatCommand[]

export interface ParsedChatCommand {
  name: (typeof chatCommands)[number]['name']
  /** Empty when nothing follows the name. */
  argText: string
}

/** Null for a message, also for one that begins with a slash. */
export function parseChatCommand(draft: string): ParsedChatCommand | null {
  const text = draft.trim()
  const name = /^\/\S*/.exec(text)?.[0] ?? ''
  const argText = text.slice(name.length).trim()
  const command = chatCommands.find((each) => each.name === name)
  return command && (!argText || command.acceptsArgument) ? { name: command.name, argText } : null
}

/** The commands that a draft may become, as long as only a name was typed. */
export function matchChatCommandSuggestions(
  draft: string,
): readonly (typeof chatCommands)[number][] {
  const typed = draft.trimStart()
  return typed ? chatCommands.filter(({ name }) => name.startsWith(typed)) : []
}

/** The deployment enforces it; here it only words a refusal. */
const INSTRUCTIONS_MAX_LENGTH = 2000

/** Every control character but tabs and line breaks. */
const DISALLOWED_CONTROL_CHARS = /[^\P{Cc}\t\n\r]/u

/** It would end the instructions before their end. */
const FENCE_CLOSE_TAG = /<\s*\/\s*(?:user_instructions|context_reset_handoff)\s*>/i

const UNREACHABLE = "Couldn't reach Loomwell. Check your connection and try again."

/** The deployment refuses instructions for different reasons with one answer. */
function describeRefusedInstructions(instructions: string): string {
  if (DISALLOWED_CONTROL_CHARS.test(instructions))
    return 'Those instructions contain characters Loomwell cannot accept. Retype or re-paste them as plain text.'
  if (FENCE_CLOSE_TAG.test(instructions))
    return 'That looks like it contains a reserved tag. Remove the angle-bracket tag from your instructions and try again.'
  if (instructions.length > INSTRUCTIONS_MAX_LENGTH)
    return `Those instructions are too long — keep them under ${INSTRUCTIONS_MAX_LENGTH} characters.`
  return `Loomwell rejected those instructions. Keep them plain text and under ${INSTRUCTIONS_MAX_LENGTH} characters.`
}

/** What people read when a command failed. */
export function describeChatCommandError(failure: unknown, instructions = ''): string {
  if (failure instanceof TypeError || isUnreachable(failure)) return UNREACHABLE
  if (failure instanceof LoomwellHttpError) {
    const { httpStatus } = failure
    if (httpStatus === 0) return UNREACHABLE
    if (httpStatus === 404) return 'That conversation is no longer available.'
    if (httpStatus === 422) return describeRefusedInstructions(instructions)
    if (httpStatus >= 500)
      return 'Loomwell could not run that command right now. Try again in a moment.'
  }
  return (failure instanceof Error && failure.message.trim()) || 'Unable to run that command.'
}
