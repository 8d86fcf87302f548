import { createContext, useContext } from 'react'
import { ResizeHandle } from '../controls/ResizeHandle'
import type { useResizablePanel } from '../controls/useResizablePanel'

/** Moves the edge of every list. The frame around the pages provides it, and `--list-width` with it. */
export const ListResizeContext = createContext<Pick<
  ReturnType<typeof useResizablePanel>,
  'startResize' | 'resizeByKey'
> | null>(null)

/**
 * The edge between a list and what lies beside it, on a `page-with-sheet`. All lists have one width, so that it
 * stays where it is as people go from page to page.
 */
export function ListEdge({ label }: { label: string }) {
  const resize = useContext(ListResizeContext)
  if (!resize) return null
  return (
    <ResizeHandle
      label={label}
      className="list-edge"
      onResizeStart={resize.startResize}
      onResizeByKey={resize.resizeByKey}
    />
  )
}
