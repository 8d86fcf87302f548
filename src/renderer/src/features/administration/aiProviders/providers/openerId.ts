/** The id of the button that leads to a provider, or to the set-up of one. */
export const openerId = (name: string): string => `ai-provider-${name}`
