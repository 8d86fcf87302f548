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

/** The last resort: stands in for the whole window when it cannot be drawn. */
export function RouteErrorBoundary() {
  const details = technicalDetails(useRouteError())
  return (
    <main className="route-error" role="alert">
      <div className="window-drag-region" aria-hidden="true" />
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
    </main>
  )
}
