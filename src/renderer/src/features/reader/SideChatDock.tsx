/*
 * Lays out a document with an optional chat beside it that can be made wider or narrower. The
 * caller decides whether there is a chat and passes its props; the dock adds the resize handle and
 * the current width.
 */
import { type ComponentProps, type ReactNode, useRef } from 'react'
import { SideChat } from '@renderer/features/chat'
import { classNames } from '@renderer/kit/controls/classNames'
import { ResizeHandle } from '@renderer/kit/controls/ResizeHandle'
import { type PanelWidth, useResizablePanel } from '@renderer/kit/controls/useResizablePanel'
import './SideChatDock.css'

interface SideChatDockProps {
  width: PanelWidth
  /** False while no chat is open. */
  chat: ComponentProps<typeof SideChat> | false
  /** The document. */
  children: ReactNode
}

/** A document, and the chat about it at its right. */
export function SideChatDock({ width: panel, chat, children }: SideChatDockProps) {
  const dock = useRef<HTMLDivElement>(null)
  // The width goes to the styles as a custom property on the dock, and is set even while no chat
  // is open. The ref gives the hook the element in which the panel is resized.
  const { width, isResizing, startResize, resizeByKey } = useResizablePanel(panel, dock)
  return (
    <div
      ref={dock}
      className={classNames('side-chat-dock', isResizing && 'side-chat-dock--resizing')}
      style={{ '--side-chat-width': `${width}px` }}
    >
      {children}
      {chat && (
        <div className="side-chat-place">
          <ResizeHandle
            label="Resize chat panel"
            className="side-chat-resizer"
            onResizeStart={startResize}
            onResizeByKey={resizeByKey}
          />
          <SideChat {...chat} />
        </div>
      )}
    </div>
  )
}
