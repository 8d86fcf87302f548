const PREFIX = 'sent:'

/** Where a message that was sent lies among the drafts. */
export const sentNameOf = (key: string): string => PREFIX + key

export const isSentName = (name: string): boolean => name.startsWith(PREFIX)

export const keyOfSent = (name: string): string => name.slice(PREFIX.length)
