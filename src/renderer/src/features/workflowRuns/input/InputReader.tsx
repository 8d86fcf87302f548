/*
 * Shows a long input file in a dialog while its pages are still arriving. The reading made by
 * createInputReading owns the text, the offset and the status; the component draws that store and
 * turns its buttons into pause and resume. Which line and which buttons appear follows from the
 * status alone, while the text stays through a pause or an error and goes away on expiry.
 */
import { memo, useMemo } from 'react'
import { useStore } from 'zustand'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { dateAndTime } from '@renderer/kit/lib/dateAndTime'
import { useStarted } from '@renderer/kit/lib/useStarted'
import type { WorkflowInputFile } from '@renderer/services/loomwell/workflows/inputRequests'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import { usePlatform } from '@renderer/services/session/platform'
import { createInputReading, type InputReadingState } from './createInputReading'
import { sizeLabel } from './sizeLabel'

interface InputReaderProps {
  api: Pick<WorkflowWorkspaceApi, 'inputPage'>
  runId: string
  file: WorkflowInputFile
  onClose(): void
}

/**
 * Loading is left out because its line is built with the byte counts. Any status added to the
 * state needs its words here before the types agree.
 */
const STATUS: Readonly<Record<Exclude<InputReadingState['status'], 'loading'>, string>> = {
  ready: 'Full input loaded.',
  paused: 'Loading stopped. Loaded text is retained.',
  error: 'Full input could not be opened. Any loaded text is retained; retry to continue.',
  expired: 'Full input expired. Inline input remains available in the Run history.',
}

/** Shows a text of any length while it is still being read. */
export function InputReader({ api, runId, file, onClose }: InputReaderProps) {
  const { clock } = usePlatform()
  const { byte_size, expires_at, path } = file
  // A new reading begins at offset 0 with no text, so it must outlast a new file object for the
  // same content. Hence path and byte_size are compared instead of file; a changed expires_at
  // alters the description only.
  const reading = useStarted(
    useMemo(
      () => createInputReading({ api, runId, file, clock }),
      // oxlint-disable-next-line react/exhaustive-deps -- A file that will expire now is still the same.
      [api, runId, path, byte_size, clock],
    ),
  )
  const { offset, parts, status } = useStore(reading.store)
  const expiry = expires_at
    ? `expires ${dateAndTime.format(new Date(expires_at))}`
    : 'Retained while this Run is active'
  // The index can serve as key because addText only replaces the last part and appends after it.
  // With the parts "a\n" and "b", the text "c\nd" gives "a\n", "bc\n" and "d": the first keeps its
  // place and its text, so the memo spares it another drawing. Both a paused and a failed reading
  // go on through resume from the offset reached.
  return (
    <AppModal
      className="input-reader"
      ariaLabel="Full workflow input"
      title="Full workflow input"
      description={`${path} · ${sizeLabel(byte_size)} · ${expiry}`}
      closeLabel="Close full workflow input"
      onClose={onClose}
    >
      {status === 'loading' ? (
        <p className="input-progress" role="status">
          <Spinner />
          {`Opening full input… ${sizeLabel(offset)} of ${sizeLabel(byte_size)}`}
        </p>
      ) : (
        <p className="input-progress" role={status === 'error' ? 'alert' : 'status'}>
          {STATUS[status]}
        </p>
      )}
      {offset > 0 && status !== 'expired' && (
        <div className="input-text" role="region" aria-label={path} tabIndex={0}>
          {parts.map((part, index) => (
            <TextPart key={index} text={part} />
          ))}
        </div>
      )}
      <div className="app-modal-actions">
        {status === 'loading' && <Button onClick={reading.pause}>Cancel loading</Button>}
        {status === 'paused' && <Button onClick={reading.resume}>Continue loading</Button>}
        {status === 'error' && <Button onClick={reading.resume}>Retry</Button>}
        <Button onClick={onClose}>Close</Button>
      </div>
    </AppModal>
  )
}

/** Only what comes into view is laid out: as one text, 4 MiB would take a minute. */
const TextPart = memo(({ text }: { text: string }) => <pre>{text}</pre>)
