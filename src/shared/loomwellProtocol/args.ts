/** Named arguments as they come from a window or a form; a builder sends them on unchanged. */
export type Args<Names extends string> = { readonly [Name in Names]?: unknown }

/** The value unchanged when it is a text that is not blank. */
export const optionalNonEmptyString = (value: unknown): string | undefined =>
  typeof value === 'string' && value.trim() ? value : undefined
