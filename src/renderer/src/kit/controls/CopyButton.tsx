import { Check, Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { copyText } from '../lib/copyText'
import { IconButton, type IconButtonProps } from './IconButton'
import { Tooltip } from './Tooltip'

const CHECK_MARK_MS = 1500

interface CopyButtonProps extends Pick<IconButtonProps, 'size' | 'variant' | 'className'> {
  /** What the button says until it has copied. */
  label?: string
  /** What it is called for a moment afterwards. */
  copiedLabel?: string
  /** Made only when it is copied. */
  text: string | (() => string)
}

/** Puts a text on the clipboard and shows a check mark for a moment. */
export function CopyButton({
  label = 'Copy',
  copiedLabel = 'Copied',
  text,
  variant = 'borderless',
  size = 'xs',
  className,
}: CopyButtonProps) {
  const [copies, setCopies] = useState(0)
  const hasCopied = copies > 0

  useEffect(() => {
    if (copies === 0) return
    const timer = setTimeout(() => setCopies(0), CHECK_MARK_MS)
    return () => clearTimeout(timer)
  }, [copies])

  async function copy() {
    try {
      await copyText(typeof text === 'string' ? text : text())
      setCopies((count) => count + 1)
    } catch {
      // Without the check mark, the user sees that nothing was copied and can try again.
    }
  }

  return (
    <Tooltip text={hasCopied ? 'Copied' : label}>
      <IconButton
        variant={variant}
        size={size}
        className={className}
        aria-label={hasCopied ? copiedLabel : label}
        onClick={copy}
      >
        {hasCopied ? <Check /> : <Copy />}
      </IconButton>
    </Tooltip>
  )
}
