/** The roots that every deployment has. Any other first segment of a path is the code of a Space. */
export const WORKSPACE_ROOT = 'workspace'
export const PRIVATE_ROOT = '~'
export const SKILLS_ROOT = 'skills'
export const LOOMWELL_PATH_ROOTS: readonly string[] = [WORKSPACE_ROOT, PRIVATE_ROOT, SKILLS_ROOT]

/** What people read for the private root; requests, routes and stored texts keep "~". */
const PRIVATE_ROOT_NAME = 'Personal'

/** The folder in which each root keeps what people have thrown away. */
const TRASH = '.trash'

export const isLoomwellPathRoot = (segment: string): boolean =>
  LOOMWELL_PATH_ROOTS.includes(segment)

/** The first segment of a path, whether or not it begins with a slash. */
export const loomwellPathRootOf = (path: string): string | undefined =>
  path.trim().replace(/^\/+/, '').split('/')[0] || undefined

export const formatLoomwellPathForDisplay = (path: string): string =>
  path === PRIVATE_ROOT || path.startsWith(`${PRIVATE_ROOT}/`)
    ? PRIVATE_ROOT_NAME + path.slice(PRIVATE_ROOT.length)
    : path

/** Whether people could take a name for the private root; no Space or folder may have such a name. */
export const isPrivateRootAlias = (name: string): boolean =>
  name.trim().toLowerCase() === PRIVATE_ROOT_NAME.toLowerCase()

/** Whether a segment is the private root as shown. In other letter cases it may be the code of a Space. */
export const isPrivateRootAliasSegment = (segment: string): boolean => segment === PRIVATE_ROOT_NAME

export const isTrashPath = (path: string): boolean => path.split('/').includes(TRASH)
