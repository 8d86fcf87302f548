import type { SaveSessionState } from '../saving/saveSessionTypes'
import './toolbar.css'

/** Stands in place of a document that the person may no longer see. */
export const AccessStatus = ({ access }: Pick<SaveSessionState, 'access'>) => (
  <p className="document-reader-state" role="status">
    {access === 'denied'
      ? 'Access to this document could not be verified.'
      : 'Checking current document access…'}
  </p>
)
