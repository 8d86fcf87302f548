import { LocalFileError } from './errors'
import { isWellFormed } from './text'

/** Agents find here what the program itself writes for them, such as the rest of a long output. */
export const TEMPORARY_DIRECTORY = '/tmp'

export interface LocalPath {
  isTemporary: boolean
  /** The components, each to be looked up in the directory before it. At least one. */
  names: string[]
}

const MAX_LENGTH = 4096
const INVISIBLE = /[\p{Cc}\p{Cf}]/u
/** Names that mean something else on other systems, where the folder may be shared. */
const AMBIGUOUS = /[. ]$|^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\.|$)/i

/** Takes a path of the folder, or an absolute one of the temporary directory, which may have another real path. */
export function parseLocalPath(path: unknown, temporaryRoot = TEMPORARY_DIRECTORY): LocalPath {
  if (!isWellFormed(path) || path === '' || path.length > MAX_LENGTH) throw invalidPath()
  if (INVISIBLE.test(path) || path !== path.normalize('NFC') || path.includes('\\')) {
    throw invalidPath()
  }
  const isTemporary = path.startsWith('/')
  const base =
    isTemporary && [temporaryRoot, TEMPORARY_DIRECTORY].find((root) => isBelow(path, root))
  if (isTemporary && !base) throw invalidPath()
  const names = (base ? path.slice(base.length + 1) : path).split('/')
  if (names.some((name) => name === '' || AMBIGUOUS.test(name))) throw invalidPath()
  return { isTemporary, names }
}

const isBelow = (path: string, root: string) => path.startsWith(`${root}/`)
const invalidPath = () => new LocalFileError('invalid_path')
