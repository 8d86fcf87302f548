import { dirname } from 'node:path'

const codeOf = (error: unknown) => (error instanceof Error && 'code' in error ? error.code : null)

const FULL: readonly unknown[] = ['ENOSPC', 'EDQUOT']
/** ENOENT is what Node.js says of a folder that it may not make. */
const FORBIDDEN: readonly unknown[] = ['EACCES', 'EPERM', 'EROFS', 'ENOENT']

/** Says in words for people why a file of the program could not be written, where they can do something about it. */
export function wordWriteFailure(cause: unknown, path: string): Error {
  const code = codeOf(cause)
  if (FULL.includes(code)) return new Error('The disk is full.', { cause })
  if (FORBIDDEN.includes(code))
    return new Error(`Loomwell may not write to its folder, ${dirname(path)}.`, { cause })
  return cause instanceof Error ? cause : new Error(String(cause))
}
