/**
 * Select options for Space levels; `as const` keeps the values literal.
 */
export const SPACE_LEVELS = [
  { value: 'reader', label: 'Reader' },
  { value: 'writer', label: 'Writer' },
  { value: 'manager', label: 'Manager' },
] as const
