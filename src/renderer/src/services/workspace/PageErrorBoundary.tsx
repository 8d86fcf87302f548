import { Component, type ReactNode } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { useLocation } from '@renderer/kit/router/Router'
import type { PageLocation } from '@renderer/kit/router/pageHistory'
import './PageErrorBoundary.css'

interface PageErrorBoundaryProps {
  /** What stands around the notice. */
  frame?(notice: ReactNode): ReactNode
  children: ReactNode
}

/** Stands in for a page that cannot be drawn. The rest of the window goes on, and leads to other pages. */
export const PageErrorBoundary = (props: PageErrorBoundaryProps) => (
  <Attempt {...props} location={useLocation()} />
)

interface AttemptState {
  failure: { error: unknown } | null
  location: PageLocation
}

type AttemptProps = PageErrorBoundaryProps & Pick<AttemptState, 'location'>

/** Another address is another attempt. */
class Attempt extends Component<AttemptProps, AttemptState> {
  override state: AttemptState = { failure: null, location: this.props.location }

  static getDerivedStateFromError = (error: unknown) => ({ failure: { error } })

  static getDerivedStateFromProps = (
    { location }: AttemptProps,
    state: AttemptState,
  ): AttemptState | null => (location === state.location ? null : { failure: null, location })

  override render() {
    const { failure } = this.state
    if (!failure) return this.props.children
    const notice = <PageError details={technicalDetails(failure.error)} />
    return this.props.frame?.(notice) ?? notice
  }
}

/** The last resort: stands in for the whole window when it cannot be drawn. */
export const WindowErrorBoundary = ({ children }: { children: ReactNode }) => (
  <PageErrorBoundary
    frame={(notice) => (
      <main className="page-error-window">
        <div className="window-drag-region" aria-hidden="true" />
        {notice}
      </main>
    )}
  >
    {children}
  </PageErrorBoundary>
)

/** What is known of the failure; nothing when it says nothing itself. */
function technicalDetails(error: unknown): string {
  if (error instanceof Error) return error.message && (error.stack ?? error.message)
  if (typeof error === 'string') return error
  return 'Something went wrong while rendering this view.'
}

const PageError = ({ details }: { details: string }) => (
  <section className="page-error" role="alert">
    <h1>Something went wrong</h1>
    <p>
      Loomwell hit an unexpected problem displaying this screen. Reloading usually fixes it. If it
      keeps happening, let us know what you were doing.
    </p>
    <Button variant="primary" size="lg" onClick={() => window.location.reload()}>
      Reload
    </Button>
    {details && (
      <details>
        <summary>Technical details</summary>
        <pre>{details}</pre>
      </details>
    )}
  </section>
)
