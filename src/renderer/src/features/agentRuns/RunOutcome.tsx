/*
 * Shows what a run produced in up to three sections, each left out when it has nothing to show.
 * The status is not consulted, so whatever the record holds appears, even for a run that failed or
 * was stopped.
 */
import type { AgentRun } from '@renderer/services/loomwell/agentRuns/runRecords'
import { AgentRunAnswer, type AnswerLinks } from './AgentRunAnswer'
import { runText } from './runText'

/** What a run leaves behind: its result, files and changed documents. */
export function RunOutcome({ run, links }: { run: AgentRun; links: AnswerLinks }) {
  const { artifacts, document_diffs: diffs } = run
  // Result and error are read independently of each other: with both present they share one
  // heading, the result first.
  const result = runText(run.delegated_result)
  const error = runText(run.delegated_error, 4000)
  // A null `revision_before` means that the document was not there before the run; `??` rather
  // than `||` keeps a revision of 0 as a number. File sizes are grouped by the reader's locale, so
  // 1536 becomes "1,536 bytes" in US English. The explicit space after 'After' is needed because
  // JSX drops the line break there.
  return (
    <>
      {(result || error) && (
        <section>
          <h4>Result</h4>
          {result && <AgentRunAnswer text={result} links={links} />}
          {error && <p className="agent-run-text agent-run-text--error">{error}</p>}
        </section>
      )}
      {artifacts.length > 0 && (
        <section>
          <h4>Files and artifacts</h4>
          <ul className="agent-run-files">
            {artifacts.map((file) => (
              <li key={file.id}>
                <b>{file.filename}</b>
                <span>
                  {file.media_type} · {file.size.toLocaleString()} bytes
                </span>
                {file.loomwell_destination_path && <code>{file.loomwell_destination_path}</code>}
              </li>
            ))}
          </ul>
        </section>
      )}
      {diffs.length > 0 && (
        <section>
          <h4>Final document diffs</h4>
          <ul className="agent-run-files">
            {diffs.map((diff) => (
              <li key={diff.document_id}>
                <b>{diff.canonical_path}</b>
                <span>
                  Before {diff.revision_before ?? 'Document did not exist'} · After{' '}
                  {diff.revision_after}
                </span>
                {diff.has_intervening_writers && (
                  <em>Other writers changed this document between these Run boundaries.</em>
                )}
              </li>
            ))}
          </ul>
        </section>
      )}
    </>
  )
}
