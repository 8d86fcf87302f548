const SCHEME = /^[a-z][a-z0-9+.-]*:/i
const MAX_DECODINGS = 3

/** Whether a document window may open this path: relative and clean in every decoded form. */
export function isSafeDocumentWindowPath(target: string): boolean {
  if (!target || SCHEME.test(target)) return false
  let current = target
  for (let round = 0; round < MAX_DECODINGS; round += 1) {
    if (!hasOnlyNames(current)) return false
    const decoded = decode(current)
    if (decoded === current) return true
    if (decoded === null) return false
    current = decoded
  }
  return false
}

const hasOnlyNames = (path: string) =>
  !/[\\\0]/.test(path) && path.split('/').every((name) => !['', '.', '..'].includes(name))

function decode(path: string): string | null {
  try {
    return decodeURIComponent(path)
  } catch {
    return null
  }
}
