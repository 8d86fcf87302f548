/**
 * Texts as they stand in one draft: messages, or the lines of its files. Joined in any other way, they would count as
 * written by somebody else.
 */
export const joinInDraft = (texts: readonly string[]): string => texts.filter(Boolean).join('\n\n')

/**
 * A draft with what was sent from it and has come back: that stands before whatever was written since. Some fields
 * keep what was sent until it is taken, and people may have carried it on there.
 */
export const withReturned = (returned: string, draft: string): string =>
  draft.trim().startsWith(returned.trim()) ? draft : joinInDraft([returned, draft])
