/**
 * Finds an executable file; an earlier name wins over an earlier folder.
 */
export function findOnPath(names: readonly string[]): string | undefined
