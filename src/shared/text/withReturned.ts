/**
 * A draft with what was sent from it and has come back: that stands before whatever was written since. Some fields
 * keep what was sent until it is taken.
 */
export const withReturned = (returned: string, draft: string): string =>
  returned.trim() === draft.trim() ? draft : [returned, draft].filter(Boolean).join('\n\n')
