import { ArrowLeft, type LucideIcon } from 'lucide-react'
import { IconButton } from '../controls/IconButton'
import './ComingPage.css'

interface ComingPageProps {
  icon: LucideIcon
  title: string
  /** What people will do here, as one sentence. */
  promise: string
  note?: string
  /** For a page over another one. */
  onClose?: () => void
}

/** Stands where a page will be, and says what for. */
export function ComingPage({
  icon: Icon,
  title,
  promise,
  note = 'This page is being built.',
  onClose,
}: ComingPageProps) {
  return (
    <section className="coming-page" aria-label={title}>
      {onClose && (
        <IconButton variant="borderless" aria-label={`Close ${title}`} onClick={onClose}>
          <ArrowLeft />
        </IconButton>
      )}
      <div className="coming-page-text">
        <span className="coming-page-icon">
          <Icon />
        </span>
        <h1>{title}</h1>
        <p>{promise}</p>
        <p className="coming-page-note">{note}</p>
      </div>
    </section>
  )
}
