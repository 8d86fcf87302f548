import { isRouteErrorResponse, useRouteError } from 'react-router'
import { Button } from '@renderer/kit/controls/Button'
import './RouteErrorBoundary.css'

/** What is known of the failure; nothing when it says nothing itself. */
function technicalDetails(error: unknown): string {
  if (isRouteErrorResponse(error)) return `${error.status} ${error.statusText}`
  if (error instanceof Error) return error.message && (error.stack ?? error.message)
  if (typeof error === 'string') return error
  return 'Something went wrong while rendering this view.'
}

/** Stands in for a page that cannot be drawn. The rest of the window goes on, and leads to other pages. */
export function PageErrorBoundary() {
  const details = technicalDetails(useRouteError())
  return (
    <section className="route-error" role="alert">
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
}

/** The last resort: stands in for the whole window when it cannot be drawn. */
export const RouteErrorBoundary = () => (
  <main className="route-error-window">
    <div className="window-drag-region" aria-hidden="true" />
    <PageErrorBoundary />
  </main>
)
