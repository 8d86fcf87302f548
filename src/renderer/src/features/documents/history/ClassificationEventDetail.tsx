import { Disclosure } from '@renderer/kit/controls/Disclosure'
import { classificationLabel } from '@renderer/services/loomwell/classification'
import { actorName, formatEventDate, type HistoryItem } from './historyItems'

/** What a change of classification did, and who took it back. */
export function ClassificationEventDetail({ event, pairedEvent }: HistoryItem) {
  const shown = pairedEvent ?? event
  const { action, ordinal, actor, operationId, revertsOrdinal } = event
  const { classificationBefore, classificationAfter } = event
  const provenance = {
    action,
    ordinal,
    actor,
    operationId,
    revertsOrdinal,
    classificationBefore,
    classificationAfter,
  }
  return (
    <div className="history-classification">
      <p>
        <span>Classification</span>{' '}
        <b>
          {classificationLabel(shown.classificationBefore)} →{' '}
          {classificationLabel(shown.classificationAfter)}
        </b>
      </p>
      {pairedEvent && (
        <p>
          Reverted by {actorName(event)} on {formatEventDate(event.createdAt)}. The original and
          revert events remain in the audit history.
        </p>
      )}
      {shown.operationId && <p>Operation {shown.operationId}</p>}
      <Disclosure label="Show raw provenance">
        <pre>{JSON.stringify(provenance, null, 2)}</pre>
      </Disclosure>
    </div>
  )
}
