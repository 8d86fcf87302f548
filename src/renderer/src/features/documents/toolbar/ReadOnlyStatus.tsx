import { Eye } from 'lucide-react'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import './toolbar.css'

interface ReadOnlyStatusProps {
  /** There are changes that may not be stored any more. */
  isKept: boolean
  explanation?: string
}

export function ReadOnlyStatus({
  isKept,
  explanation = 'Read-only — changes are disabled',
}: ReadOnlyStatusProps) {
  if (isKept) {
    const text = 'Unsaved changes are kept in this session because write access changed.'
    return (
      <Tooltip text={text}>
        <span className="markdown-doc-toolbar-status" role="status">
          {text}
        </span>
      </Tooltip>
    )
  }
  return (
    <Tooltip text={explanation}>
      <span className="markdown-doc-toolbar-status">
        <Eye /> Read-only
      </span>
    </Tooltip>
  )
}
