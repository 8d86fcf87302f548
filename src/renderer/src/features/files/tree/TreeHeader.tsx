/*
 * Draws the heading above the tree, with a button for a new Space, a link to the file drop and,
 * where it is available, the switch for company wide search. The button only calls back, and the
 * parent decides what to show. The switch reads and writes the state of useFilesSearch, which
 * FileTree passes on to the tree, so it needs no callback.
 */
import { FolderPlus, Upload } from 'lucide-react'
import { useFilesSearch } from '@renderer/features/documents'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import { Link } from '@renderer/kit/router/Router'

/** What people can do with all Spaces. */
export function TreeHeader({ onCreateSpace }: { onCreateSpace(): void }) {
  const search = useFilesSearch()
  return (
    <>
      <header className="file-tree-header">
        <h1>Spaces</h1>
        <IconButton
          variant="borderless"
          size="sm"
          aria-label="Create Space"
          title="Create Space"
          onClick={onCreateSpace}
        >
          <FolderPlus />
        </IconButton>
        <Link
          className="icon-button icon-button--sm"
          to="/file-drop"
          aria-label="Open file drop"
          title="File Drop"
        >
          <Upload />
        </Link>
      </header>
      {search.filesCompanyWideSearchAvailable && (
        <div className="file-tree-search">
          <span>Company Wide Search</span>
          <SlideToggle
            label="Company Wide Search in Files"
            checked={search.filesCompanyWideSearch}
            onChange={search.setFilesCompanyWideSearch}
          />
        </div>
      )}
    </>
  )
}
