import { X } from 'lucide-react'
import { type ReactNode, useRef } from 'react'
import { IconButton } from '@renderer/kit/controls/IconButton'
import type { PanelWidth } from '@renderer/kit/controls/panelWidth'
import { ResizeHandle } from '@renderer/kit/controls/ResizeHandle'
import { useResizablePanel } from '@renderer/kit/controls/useResizablePanel'
import './PreviewPanel.css'

const clampedWidth = (width: number) => Math.min(900, Math.max(400, width))

/** The same for everything that opens beside the list. */
const previewWidth: PanelWidth = {
  storageKey: 'loomwell.inboxPreviewWidth',
  cssVariable: '--inbox-preview-width',
  defaultWidth: 480,
  normalize: clampedWidth,
  widthAt: (clientX, windowWidth) => clampedWidth(windowWidth - clientX),
  edgeAt: (width, windowWidth) => windowWidth - width,
}

interface PreviewPanelProps {
  label: string
  resizeLabel: string
  title: string
  closeLabel: string
  onClose: () => void
  /** Beside the button that closes it. */
  tools?: ReactNode
  children: ReactNode
}

/** What a notification leads to, beside the list. */
export function PreviewPanel(props: PreviewPanelProps) {
  const { label, resizeLabel, title, closeLabel, onClose, tools, children } = props
  const frame = useRef<HTMLDivElement>(null)
  const { width, startResize, resizeByKey } = useResizablePanel(previewWidth, frame)
  return (
    <div
      ref={frame}
      className="inbox-preview-frame"
      style={{ [previewWidth.cssVariable]: `${width}px` }}
    >
      <ResizeHandle
        label={resizeLabel}
        className="workspace-resizer"
        onResizeStart={startResize}
        onResizeByKey={resizeByKey}
      />
      <aside
        className="inbox-preview"
        aria-label={label}
        onKeyDown={(event) => {
          if (event.key === 'Escape' && !event.defaultPrevented) onClose()
        }}
      >
        <header className="inbox-preview-header">
          <h2 title={title}>{title}</h2>
          {tools}
          <IconButton
            variant="borderless"
            size="sm"
            aria-label={closeLabel}
            title="Close preview"
            onClick={onClose}
          >
            <X />
          </IconButton>
        </header>
        {children}
      </aside>
    </div>
  )
}
