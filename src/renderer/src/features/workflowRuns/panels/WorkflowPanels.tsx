import { type ReactNode, type Ref, useImperativeHandle, useRef } from 'react'
import { ResizeHandle } from '@renderer/kit/controls/ResizeHandle'
import { type PanelWidth, useResizablePanel } from '@renderer/kit/controls/useResizablePanel'
import './WorkflowPanels.css'

const clamp = (width: number, most = 720) => Math.max(320, Math.min(most, 720, width))
const panelWidth: Omit<PanelWidth, 'storageKey'> = {
  cssVariable: '--workflow-side-width',
  defaultWidth: 420,
  normalize: (width) => clamp(width),
  widthAt: (x, hostWidth) => clamp(hostWidth - x, hostWidth - 280),
  edgeAt: (width, hostWidth) => hostWidth - width,
}

interface WorkflowPanelsProps {
  ref?: Ref<HTMLDivElement | null>
  /** Where the width that people have chosen is kept. */
  storageKey: string
  resizeLabel: string
  /** With the class `workflow-side`. */
  side: ReactNode
  isSideShown: boolean
  /** With the class `workflow-page`. */
  children: ReactNode
}

/** The steps of a workflow, and beside them what there is to say of one of them. */
export function WorkflowPanels(props: WorkflowPanelsProps) {
  const { ref, storageKey, resizeLabel, side, isSideShown, children } = props
  const host = useRef<HTMLDivElement>(null)
  useImperativeHandle<HTMLDivElement | null, HTMLDivElement | null>(ref, () => host.current)
  const { width, startResize, resizeByKey } = useResizablePanel({ ...panelWidth, storageKey }, host)
  return (
    <div ref={host} className="workflow-panels" style={{ [panelWidth.cssVariable]: `${width}px` }}>
      {children}
      {isSideShown && (
        <ResizeHandle
          label={resizeLabel}
          className="workspace-resizer"
          onResizeStart={startResize}
          onResizeByKey={resizeByKey}
        />
      )}
      {side}
    </div>
  )
}
