import { Download, Ellipsis, History, LayoutDashboard, Lock, Printer } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { NodeTools } from '@renderer/features/documents'
import { FloatingMenu, FloatingMenuItem } from '@renderer/kit/controls/FloatingMenu'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Tooltip } from '@renderer/kit/controls/Tooltip'

interface NodeActionsProps {
  tools: NodeTools
  /** Of the menu behind "More options". */
  label?: string
  /** There is room for printing and downloading beside that menu. */
  isWide?: boolean
  onOpenHistory?: () => void
  /** For a page on the rail. */
  onChangeIcon?: () => void
  /** Whether people change here who may open it. */
  hasAccess?: boolean
  /** The host's own tools. */
  children?: ReactNode
}

/** What people do with a node as a whole. */
export function NodeActions({
  tools,
  label: menuLabel = 'Document actions',
  isWide = false,
  onOpenHistory = tools.openHistory,
  onChangeIcon,
  hasAccess = true,
  children,
}: NodeActionsProps) {
  const [isMenuOpen, setIsMenuOpen] = useState(false)
  const { canPrint, canDownload, hasHistory, isHistoryOpen, moreOptionsRef, canShowAccess } = tools
  const whole = [
    { label: 'Print page', icon: <Printer />, run: tools.print, isOffered: canPrint },
    { label: 'Download file', icon: <Download />, run: tools.download, isOffered: canDownload },
  ].filter(({ isOffered }) => isOffered)
  const behind = [
    ...(isWide ? [] : whole),
    {
      label: 'History',
      icon: <History />,
      run: onOpenHistory,
      isOffered: hasHistory && !isHistoryOpen,
    },
    {
      label: 'Change icon',
      icon: <LayoutDashboard />,
      run: () => onChangeIcon?.(),
      isOffered: onChangeIcon,
    },
    {
      label: 'Access',
      icon: <Lock />,
      run: tools.openAccess,
      isOffered: hasAccess && canShowAccess,
    },
  ].filter(({ isOffered }) => isOffered)
  const isEmpty = behind.length === 0
  // It does not come back by itself, such as after a check of access.
  if (isMenuOpen && isEmpty) setIsMenuOpen(false)
  return (
    <>
      {isWide &&
        whole.map(({ label, icon, run }) => (
          <Tooltip key={label} text={label}>
            <IconButton variant="borderless" size="sm" aria-label={label} onClick={run}>
              {icon}
            </IconButton>
          </Tooltip>
        ))}
      {children}
      {/* Whoever closes the history comes back to this button. */}
      {(!isEmpty || isHistoryOpen) && (
        <Tooltip text={isMenuOpen ? undefined : 'More options'}>
          <IconButton
            ref={moreOptionsRef}
            variant="borderless"
            size="sm"
            aria-label="More options"
            aria-haspopup="menu"
            aria-expanded={isMenuOpen}
            disabled={isEmpty && 'Close the history first.'}
            onClick={() => setIsMenuOpen(!isMenuOpen)}
          >
            <Ellipsis />
          </IconButton>
        </Tooltip>
      )}
      {isMenuOpen && (
        <FloatingMenu
          label={menuLabel}
          role="toolbar"
          anchorRef={moreOptionsRef}
          onClose={() => setIsMenuOpen(false)}
        >
          {behind.map(({ label, icon, run }) => (
            <FloatingMenuItem key={label} icon={icon} onSelect={run}>
              {label}
            </FloatingMenuItem>
          ))}
        </FloatingMenu>
      )}
    </>
  )
}
