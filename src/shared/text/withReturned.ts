/**
 * A draft with what was sent from it and has come back: that stands before whatever was written since. Some fields
 * keep what was sent until it is taken, and people may have carried it on there.
 */
export const withReturned = (returned: string, draft: string): string =>
  draft.trim().startsWith(returned.trim()) ? draft : [returned, draft].filter(Boolean).join('\n\n')
