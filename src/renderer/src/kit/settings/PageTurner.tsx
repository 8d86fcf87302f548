import { Button } from '../controls/Button'
import './rows.css'

const PAGE = 50

interface PageTurnerProps {
  shown: { offset: number }
  nextOffset: number | null
  isLoading: boolean
  goTo(offset: number): void
  /** What the buttons are called: "Previous Spaces". */
  previous: string
  next: string
}

/** Leads to the page before and the page after, where there are several. */
export function PageTurner(props: PageTurnerProps) {
  const { shown, nextOffset, isLoading, goTo, previous, next } = props
  if (shown.offset === 0 && nextOffset === null) return null
  return (
    <div className="page-turner">
      <Button
        size="sm"
        disabled={shown.offset === 0 && 'This is the first page.'}
        waiting={isLoading}
        onClick={() => goTo(shown.offset - PAGE)}
      >
        {previous}
      </Button>
      <Button
        size="sm"
        disabled={nextOffset === null && 'This is the last page.'}
        waiting={isLoading}
        onClick={() => nextOffset !== null && goTo(nextOffset)}
      >
        {next}
      </Button>
    </div>
  )
}
