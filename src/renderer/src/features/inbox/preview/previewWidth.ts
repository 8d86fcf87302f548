import { createContext } from 'react'
import type { PanelWidth, useResizablePanel } from '@renderer/kit/controls/useResizablePanel'

const clampedWidth = (width: number) => Math.min(900, Math.max(400, width))

/** The same for everything that opens beside the list. */
export const previewWidth: PanelWidth = {
  storageKey: 'loomwell.inboxPreviewWidth',
  cssVariable: '--inbox-preview-width',
  defaultWidth: 480,
  normalize: clampedWidth,
  widthAt: (x, hostWidth) => clampedWidth(hostWidth - x),
  edgeAt: (width, hostWidth) => hostWidth - width,
}

type PreviewResize = Pick<ReturnType<typeof useResizablePanel>, 'startResize' | 'resizeByKey'>

/** Moves the edge between the list and what is open beside it. */
export const PreviewResizeContext = createContext<PreviewResize | null>(null)
