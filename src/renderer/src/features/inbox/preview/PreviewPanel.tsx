import { type ReactNode, useContext, useEffect, useRef } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import { PanelHeader } from '@renderer/kit/controls/PanelHeader'
import { ResizeHandle } from '@renderer/kit/controls/ResizeHandle'
import { isComposing } from '@renderer/kit/lib/isComposing'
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
  const {
    className,
    label,
    resizeLabel,
    title,
    closeLabel = 'Close preview',
    onClose,
    tools,
    children,
  } = props
  const resize = useContext(PreviewResizeContext)
  const panel = useRef<HTMLElement>(null)

  // Where there is no room for both, it covers the row that it was opened from.
  useEffect(() => {
    if (document.activeElement?.checkVisibility()) return
    panel.current?.focus({ preventScroll: true })
    panel.current?.scrollIntoView()
  }, [])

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
        ref={panel}
        tabIndex={-1}
        className={classNames('inbox-preview', className)}
        aria-label={label}
        onKeyDown={(event) => {
          if (event.key === 'Escape' && !event.defaultPrevented && !isComposing(event)) onClose()
        }}
      >
        {title && (
          <PanelHeader
            title={title}
            titleTooltip={title}
            close={{ label: closeLabel, tooltip: 'Close preview', onClick: onClose }}
          >
            {tools}
          </PanelHeader>
        )}
        {children}
      </aside>
    </>
  )
}
