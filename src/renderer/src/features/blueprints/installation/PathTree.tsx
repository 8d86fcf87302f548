/*
 * Draws a flat list of paths as a nested list of folders and files. The tree is built anew from
 * the paths on each render, and an entry draws its children by calling itself one level deeper.
 * What is selected is kept by the caller, who hears of a choice through onSelect.
 */
import { FileText, Folder } from 'lucide-react'
import { ExactText } from '@renderer/kit/controls/ExactText'
import { formatLoomwellPathForDisplay } from '@shared/knowledge/pathRoots'
import { buildTree, type PathNode, type TreePath } from './buildTree'
import './PathTree.css'

interface PathTreeProps {
  label: string
  paths: readonly TreePath[]
  /** What stands beside a name. */
  markOf?: (path: string) => string | undefined
  selected?: string
  /** Without it nothing can be chosen. */
  onSelect?: (path: string) => void
}

/**
 * The rest of the props goes unchanged to each level, so marks and selection work at any depth.
 */
export const PathTree = ({ label, paths, ...rows }: PathTreeProps) => (
  <ul className="path-tree" aria-label={label}>
    {buildTree(paths).map((node) => (
      <PathEntry key={node.path} node={node} depth={0} {...rows} />
    ))}
  </ul>
)

interface PathEntryProps extends Pick<PathTreeProps, 'markOf' | 'selected' | 'onSelect'> {
  node: PathNode
  depth: number
}

function PathEntry({ node, depth, ...rows }: PathEntryProps) {
  const { children, kind, name, path } = node
  const { markOf, onSelect, selected } = rows
  // The depth reaches the stylesheet as a custom property, and the title holds the full path.
  const row = { className: 'path-row', title: path, style: { '--depth': depth } }
  // Only the outermost name goes through the path formatting, as it is the start of the whole
  // path; deeper names are single parts and are shown as they are.
  const content = (
    <>
      {kind === 'folder' ? <Folder /> : <FileText />}
      <FileName name={depth === 0 ? formatLoomwellPathForDisplay(name) : name} />
      {markOf?.(path) && <small>{markOf(path)}</small>}
    </>
  )
  // Folders stay plain rows even where files can be chosen. A click can call onSelect twice, by
  // focus and by click, so choosing the same path again must change nothing.
  return (
    <li aria-label={path}>
      {onSelect && kind === 'file' ? (
        <button
          {...row}
          type="button"
          data-list-entry=""
          aria-pressed={path === selected}
          onClick={() => onSelect(path)}
          // The arrow keys lead from one file to the next, and each shows what it holds.
          onFocus={() => onSelect(path)}
        >
          {content}
        </button>
      ) : (
        <div {...row}>{content}</div>
      )}
      {children.length > 0 && (
        <ul>
          {children.map((child) => (
            <PathEntry key={child.path} node={child} depth={depth + 1} {...rows} />
          ))}
        </ul>
      )}
    </li>
  )
}

/** The ending of a name is quieter. */
function FileName({ name }: { name: string }) {
  // "notes.md" splits into "notes" and ".md", and "a.tar.gz" into "a.tar" and ".gz". A dot at the
  // very start, as in ".env", gives 0, and a name without a dot gives -1; both stay whole.
  const end = name.lastIndexOf('.')
  return (
    <span>
      <ExactText isName text={end > 0 ? name.slice(0, end) : name} />
      {end > 0 && (
        <i>
          <ExactText isName text={name.slice(end)} />
        </i>
      )}
    </span>
  )
}
