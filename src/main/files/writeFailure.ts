import { dirname } from 'node:path'

const codeOf = (error: unknown) => (error instanceof Error && 'code' in error ? error.code : null)

const isFull = (code: unknown) => code === 'ENOSPC' || code === 'EDQUOT'
const isForbidden = (code: unknown) => code === 'EACCES' || code === 'EPERM' || code === 'EROFS'

export const isDiskFull = (error: unknown): boolean =>
  error instanceof Error && isFull(codeOf(error.cause))

/** Says in words for people why a file of the program could not be written, where they can do something about it. */
export function wordWriteFailure(cause: unknown, path: string): Error {
  const code = codeOf(cause)
  if (isFull(code)) return new Error('The disk is full.', { cause })
  if (isForbidden(code))
    return new Error(`Loomwell may not write to its folder, ${dirname(path)}.`, { cause })
  return cause instanceof Error ? cause : new Error(String(cause))
}
