import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { ResizeHandle } from '@renderer/kit/controls/ResizeHandle'
import { type PanelWidth, useResizablePanel } from '@renderer/kit/controls/useResizablePanel'

const LEAST = 280
const HANDLE = 8

/** Both halves are equally wide until somebody moves the edge. */
const builderWidth: PanelWidth = {
  storageKey: 'loomwell.agentBuilderWidth',
  cssVariable: '--agent-builder-width',
  defaultWidth: 0,
  widthAt: (x, hostWidth) => Math.max(LEAST, Math.min(x, hostWidth - LEAST - HANDLE)),
  edgeAt: (width, hostWidth) => width || (hostWidth - HANDLE) / 2,
}

interface AgentWorkbenchProps {
  /** Something else takes the place for a while. */
  isHidden: boolean
  builder: ReactNode
  children: ReactNode
}

/** The Builder, and beside it what it works on. */
export function AgentWorkbench({ isHidden, builder, children }: AgentWorkbenchProps) {
  const host = useRef<HTMLDivElement>(null)
  const { width, startResize, resizeByKey } = useResizablePanel(builderWidth, host)
  useLayoutEffect(() => {
    if (width > 0) host.current?.style.setProperty(builderWidth.cssVariable, `${width}px`)
  }, [width])
  return (
    <div ref={host} className="agent-workbench" hidden={isHidden}>
      {builder}
      <ResizeHandle
        label="Resize Builder and drafts"
        className="agent-workbench-edge"
        onResizeStart={startResize}
        onResizeByKey={resizeByKey}
      />
      {children}
    </div>
  )
}
