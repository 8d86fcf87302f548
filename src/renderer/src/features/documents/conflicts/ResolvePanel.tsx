import { TriangleAlert } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'
import './conflicts.css'

export interface ResolvePanelProps {
  mergedContent: string
  /** What the person had made of it before they went elsewhere. */
  joinedText?: string
  onJoin?: (text: string) => void
  /** A resolved text is on its way. */
  resolving?: boolean
  error: string
  onResolve: (content: string) => void
  onLoadLatest: () => void
  /** Decides all of it at once, for people who have never seen the text behind a page. */
  onKeepMine?: () => void
}

interface FrameProps extends Pick<
  ResolvePanelProps,
  'resolving' | 'error' | 'onLoadLatest' | 'onKeepMine'
> {
  title: string
  /** What is still missing before the conflict can be resolved. */
  hint?: string
  onResolve: () => void
  children: ReactNode
}

/** What the panels share: why they are there, and the ways out. */
export function ResolvePanel({
  title,
  hint = '',
  resolving = false,
  error,
  onResolve,
  onLoadLatest,
  onKeepMine,
  children,
}: FrameProps) {
  const panel = useRef<HTMLElement>(null)
  useFocusReturn()
  useEffect(() => {
    // Whoever typed in the text goes on here; nobody is called away from elsewhere.
    recoverFocus(panel.current, document.activeElement?.closest('[inert]'))
  }, [])
  return (
    <section ref={panel} className="resolve-panel" role="alert" tabIndex={-1}>
      <header>
        <TriangleAlert />
        <p>{title}</p>
      </header>
      {children}
      {error && <p className="resolve-panel-error">{error}</p>}
      <footer>
        <span>{hint}</span>
        <Button variant="ghost" waiting={resolving} onClick={onLoadLatest}>
          Load latest
        </Button>
        {onKeepMine && (
          <Button waiting={resolving} onClick={onKeepMine}>
            Keep mine
          </Button>
        )}
        <Button variant="primary" loading={resolving} disabled={hint} onClick={onResolve}>
          Resolve
        </Button>
      </footer>
    </section>
  )
}
