import { createContext } from 'react'
import type { PanelWidth, useResizablePanel } from '@renderer/kit/controls/useResizablePanel'

const LEAST = 320
const clamped = (width: number, least = LEAST) => Math.min(900, Math.max(least, width))

const widthFrom = (least: number): PanelWidth => ({
  storageKey: 'loomwell.inboxPreviewWidth',
  cssVariable: '--inbox-preview-width',
  defaultWidth: 480,
  normalize: clamped,
  widthAt: (x, hostWidth) => clamped(hostWidth - x, least),
  edgeAt: (width, hostWidth) => hostWidth - width,
})

/** One width for everything that opens beside the list, though people can make a review narrower. */
export const previewWidth = widthFrom(400)
export const reviewWidth = widthFrom(LEAST)

type PreviewResize = Pick<ReturnType<typeof useResizablePanel>, 'startResize' | 'resizeByKey'>

/** Moves the edge between the list and what is open beside it. */
export const PreviewResizeContext = createContext<PreviewResize | null>(null)
