import { isTrashPath } from './pathRoots'

/** Where a path stands in the tree, whichever slashes it was written with. */
export const normalizeTreePath = (path: string | null | undefined): string =>
  (path ?? '').trim().replace(/^\/+|\/+$/g, '')

/** The folder that holds a path; null for a path at the top. */
export function parentPathFor(path: string): string | null {
  const normalized = normalizeTreePath(path)
  const slash = normalized.lastIndexOf('/')
  return slash < 0 ? null : normalized.slice(0, slash)
}

export const isSameOrDescendantPath = (path: string, ancestor: string): boolean =>
  path === ancestor || path.startsWith(`${ancestor}/`)

/** Where a path leads after it, or a folder above it, was moved; null when the move left it alone. */
export const movedPath = (path: string, from: string, to: string): string | null =>
  isSameOrDescendantPath(path, from) ? to + path.slice(from.length) : null

/** The folder beside a document that holds its images. Only whoever asks for it by its path sees it. */
export function companionAssetsPath(documentPath: string): string {
  const name = documentPath.slice(documentPath.lastIndexOf('/') + 1)
  return `${documentPath.slice(0, documentPath.length - name.length)}.${name}.assets`
}

/** Whether a path lies inside a trash folder, which itself does not. */
export const isNestedTrashPath = (path: string): boolean => isTrashPath(parentPathFor(path) ?? '')
