/**
 * Turns a flat list of slash-separated paths into a sorted tree, adding the folders that are only
 * implied by longer paths. Nodes are found again by their full path while the tree grows, and a
 * sorted copy is handed out at the end.
 */
export interface TreePath {
  path: string
  kind: 'file' | 'folder'
}

export interface PathNode extends TreePath {
  name: string
  children: PathNode[]
}

/** The folders and files of a list of paths: folders come first, then all by name. */
export function buildTree(paths: readonly TreePath[]): PathNode[] {
  const roots: PathNode[] = []
  const known = new Map<string, PathNode>()
  for (const { kind, path } of paths) {
    const names = path.split('/')
    let siblings = roots
    for (const [index, name] of names.entries()) {
      const at = names.slice(0, index + 1).join('/')
      // In "a/b.md" the part "a" must be a folder because something follows it; only the last part
      // goes by the given kind.
      const isFolder = index < names.length - 1 || kind === 'folder'
      let node = known.get(at)
      if (!node) {
        node = { path: at, name, kind: 'file', children: [] }
        known.set(at, node)
        siblings.push(node)
      }
      // Works in one direction only: a node first met as a file becomes a folder once a path leads
      // through it, and no later entry turns it back.
      if (isFolder) node.kind = 'folder'
      siblings = node.children
    }
  }
  return sorted(roots)
}

/**
 * A folder compares as 0 and a file as 1, so folders come first, and the name decides between
 * equals.
 */
const sorted = (nodes: readonly PathNode[]): PathNode[] =>
  nodes
    .map((node) => ({ ...node, children: sorted(node.children) }))
    .sort(
      (one, other) =>
        Number(one.kind === 'file') - Number(other.kind === 'file') ||
        one.name.localeCompare(other.name),
    )
