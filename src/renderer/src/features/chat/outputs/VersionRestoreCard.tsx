import { History } from 'lucide-react'
import { useState } from 'react'
import { formatLoomwellPathForDisplay } from '@shared/knowledge/pathRoots'
import type { DocumentVersionRestoreRequest } from '@renderer/features/transcript'
import { Button } from '@renderer/kit/controls/Button'
import { ConsentButton } from '@renderer/kit/controls/ConsentButton'
import { dateAndTime } from '@renderer/kit/lib/dateAndTime'
import { failureMessage } from '@renderer/services/loomwell/transport'
import './outputs.css'

interface VersionRestoreCardProps {
  request: DocumentVersionRestoreRequest
  onRestore: (request: DocumentVersionRestoreRequest) => Promise<void>
}

/** An agent proposes to bring back what a document was. */
export function VersionRestoreCard({ request, onRestore }: VersionRestoreCardProps) {
  const { documentId, proposalRevision, title, path, seq, versionCreatedAt } = request
  const [state, setState] = useState<'open' | 'restoring' | 'restored' | 'declined'>('open')
  const [failure, setFailure] = useState('')
  const createdAt = new Date(versionCreatedAt)

  async function restore() {
    setState('restoring')
    setFailure('')
    try {
      await onRestore(request)
      setState('restored')
    } catch (error) {
      setFailure(failureMessage(error, 'Restore failed. Please try again.'))
      setState('open')
    }
  }

  return (
    <section
      className="message-output message-output--card"
      aria-label={`Restore version ${seq} of ${title}`}
      data-document-id={documentId}
      data-proposal-revision={proposalRevision}
    >
      <History />
      <h3>Restore previous version?</h3>
      <b>{title}</b>
      <small>{formatLoomwellPathForDisplay(path)}</small>
      <small>
        {`Version ${seq}`}
        {!Number.isNaN(createdAt.getTime()) && ` · ${dateAndTime.format(createdAt)}`}
      </small>
      {failure && <p role="alert">{failure}</p>}
      <div className="message-output-actions" role="status">
        {state === 'restored' && 'Restored'}
        {state === 'declined' && 'Not restored · Declined'}
        {(state === 'open' || state === 'restoring') && (
          <>
            <ConsentButton
              variant="affirmative"
              loading={state === 'restoring'}
              onClick={() => void restore()}
            >
              {state === 'restoring' ? 'Restoring…' : 'Yes'}
            </ConsentButton>
            <Button
              variant="dangerOutline"
              waiting={state === 'restoring'}
              onClick={() => setState('declined')}
            >
              No
            </Button>
          </>
        )}
      </div>
    </section>
  )
}
