/*
 * Keeps the file tree between 240 and 520 wide, however it is dragged.
 */
import type { PanelWidth } from '@renderer/kit/controls/useResizablePanel'

const MIN = 240
const MAX = 520
/** What dragging leaves to the document. */
const ROOM_FOR_DOCUMENT = 360

const clamp = (width: number, max: number) => Math.min(max, Math.max(MIN, width))

export const fileTreeWidth: PanelWidth = {
  storageKey: 'loomwell.fileBrowser.treeWidth.v1',
  cssVariable: '--file-browser-tree-width',
  defaultWidth: 320,
  normalize: (width) => clamp(width, MAX),
  // On a page 700 wide the tree ends at 340. On one 500 wide only 140 would be left, which is
  // raised to 240: the tree's minimum goes before the document's room.
  widthAt: (x, pageWidth) => clamp(x, clamp(pageWidth - ROOM_FOR_DOCUMENT, MAX)),
  edgeAt: (width) => width,
}
