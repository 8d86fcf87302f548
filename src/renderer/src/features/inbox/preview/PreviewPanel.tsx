import { X } from 'lucide-react'
import { type ReactNode, useContext } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { ResizeHandle } from '@renderer/kit/controls/ResizeHandle'
import './PreviewPanel.css'
import { PreviewResizeContext } from './previewWidth'

interface PreviewPanelProps {
  className?: string
  /** Absent for what names itself and has a head of its own, as is the title. */
  label?: string
  resizeLabel: string
  title?: string
  closeLabel?: string
  onClose: () => void
  /** Beside the button that closes it. */
  tools?: ReactNode
  children: ReactNode
}

/** What a notification leads to, beside the list. */
export function PreviewPanel(props: PreviewPanelProps) {
  const { className, label, resizeLabel, title, closeLabel, onClose, tools, children } = props
  const resize = useContext(PreviewResizeContext)
  return (
    <>
      {resize && (
        <ResizeHandle
          label={resizeLabel}
          className="workspace-resizer"
          onResizeStart={resize.startResize}
          onResizeByKey={resize.resizeByKey}
        />
      )}
      <aside
        className={classNames('inbox-preview', className)}
        aria-label={label}
        onKeyDown={(event) => {
          if (event.key === 'Escape' && !event.defaultPrevented) onClose()
        }}
      >
        {title && (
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
        )}
        {children}
      </aside>
    </>
  )
}
