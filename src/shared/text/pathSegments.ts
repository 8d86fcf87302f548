/** The name at the end of a path, without slashes; undefined when the path holds no name. */
export const lastSegment = (path: string): string | undefined =>
  path.split('/').findLast((segment) => segment !== '')

/** As `lastSegment`, for paths of a computer that may write its slashes backwards. */
export const lastLocalSegment = (path: string): string | undefined =>
  lastSegment(path.replaceAll('\\', '/'))
