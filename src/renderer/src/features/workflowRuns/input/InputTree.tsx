/*
 * Shows the input file of a run as the one entry of a folder and opens it in the InputReader. The
 * record of the file is read by run id, again when terminal_at changes, and once more when the
 * reader closes, since its expiry may have changed or passed. A run without such a file shows
 * nothing at all. InputFile then decides from the record and the clock whether the text can still
 * be opened.
 */
import { FileText, Folder } from 'lucide-react'
import { useState } from 'react'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { Button } from '@renderer/kit/controls/Button'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { dateAndTime } from '@renderer/kit/lib/dateAndTime'
import type { WorkflowInputFile } from '@renderer/services/loomwell/workflows/inputRequests'
import type { WorkflowRun } from '@renderer/services/loomwell/workflows/runRecords'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import { usePlatform } from '@renderer/services/session/platform'
import { useResource } from '@renderer/services/reading/useResource'
import { InputReader } from './InputReader'
import './InputTree.css'
import { sizeLabel } from './sizeLabel'

interface InputTreeProps {
  /**
   * Only inputFile is called here; inputPage is passed on to the reader.
   */
  api: Pick<WorkflowWorkspaceApi, 'inputFile' | 'inputPage'>
  run: Pick<WorkflowRun, 'id' | 'terminal_at'>
}

/** The whole of what a webhook has brought, as a file that the deployment keeps for a while. */
export function InputTree({ api, run }: InputTreeProps) {
  const [isReading, setIsReading] = useState(false)
  // Once the run is over, the file will expire.
  const { data, error, loading, refresh } = useResource(
    async (signal) => ({ file: await api.inputFile(run.id, signal) }),
    { key: run.id, revision: run.terminal_at, isFixed: true },
  )
  // The file is wrapped in an object to tell two cases apart: no data means that no answer has
  // come yet, while data without a file means that the run has none, and the section disappears.
  const file = data?.file
  if (data && !file) return null

  function closeReader() {
    setIsReading(false)
    // It may have expired meanwhile.
    void refresh()
  }
  // A failure is reported only while no file is held, so an error on a later refresh does not push
  // a known file aside. The reader needs the file as well as the flag: should a refresh bring
  // none, it closes with the rest.
  return (
    <section className="input-tree" aria-label="Workflow input tree">
      <header>
        <h3>Workflow input tree</h3>
        <span>Read only</span>
      </header>
      {loading && (
        <p className="workflow-loading" role="status">
          <Spinner />
          Loading Workflow input…
        </p>
      )}
      {error && !file && (
        <ReadFailure text="Workflow input could not be loaded." onRetry={() => void refresh()} />
      )}
      {file && (
        <>
          <p className="input-folder">
            <Folder />
            <b>/tmp</b>
            <span>Temporary · read only</span>
          </p>
          <InputFile file={file} onOpen={() => setIsReading(true)} />
        </>
      )}
      {file && isReading && (
        <InputReader api={api} runId={run.id} file={file} onClose={closeReader} />
      )}
    </section>
  )
}

function InputFile({ file, onOpen }: { file: WorkflowInputFile; onOpen(): void }) {
  const { clock } = usePlatform()
  const { available, byte_size, expires_at, name } = file
  // A file without expires_at does not expire, and one whose time is exactly now already has. The
  // comparison is made at each drawing, against the clock of the platform.
  const isExpired = expires_at !== null && Date.parse(expires_at) <= clock.now()
  const expiry = expires_at
    ? `Expires ${dateAndTime.format(new Date(expires_at))}`
    : 'Retained while this Run is active'
  // Expiry is tested before available, so that a file past its time is called expired whatever the
  // record says of its availability.
  return (
    <div className="input-file">
      <FileText />
      <div>
        <b>{name}</b>
        <span>
          {sizeLabel(byte_size)} · {expiry}
        </span>
        {isExpired ? (
          <p role="status">Full input expired. Inline input remains.</p>
        ) : available ? (
          <Button onClick={onOpen}>Open {name}</Button>
        ) : (
          <p role="status">Full input is unavailable.</p>
        )}
      </div>
    </div>
  )
}
