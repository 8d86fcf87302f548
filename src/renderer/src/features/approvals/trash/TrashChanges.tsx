/*
 * Shows a parsed Trash review in full: the directories to create, one table row for each target of
 * each move, and the totals. It checks nothing itself and relies on the parser for complete lists,
 * distinct paths and matching counts. The operation only switches the wording between deleting and
 * restoring; the rows are built the same way for both.
 */
import { Fragment } from 'react'
import { PathText } from '@renderer/kit/controls/ExactText'
import '../exactReview/exactReview.css'
import '../exactReview/targetTable.css'
import type { TrashReview } from './trashReview'

/**
 * Indexed by the role of a move, so a new role in the parser needs a label here.
 */
const ROLES = { primary: 'Primary', companion: 'Companion' }

const sum = (numbers: readonly number[]) => numbers.reduce((total, each) => total + each, 0)

/** Everything that moves to the Trash or back, one row for each document and folder. */
export function TrashChanges({ review }: { review: TrashReview }) {
  const { operation, moves, directories } = review
  // The type allows just two operations, so anything but deletePath is a restore.
  const isDeleting = operation === 'deletePath'
  // Adds up the stated counts, not the rows. The two agree because the parser refuses a move whose
  // node_count differs from its number of targets: a folder with two files gives 3 and three rows.
  const targetCount = sum(moves.map(({ node_count }) => node_count))
  // The keys rest on rules of the parser. There are at most two moves, the first primary and the
  // second companion, so a role appears once; source paths differ across all moves, and so do the
  // directories. Null classifications and links are written out in words, so that an empty cell
  // cannot be mistaken for missing data. The tabIndex lets the keyboard focus the section.
  return (
    <section className="exact-review" aria-label="Exact Trash changes" tabIndex={0}>
      <p>
        {isDeleting
          ? 'Move the complete targets below into Trash.'
          : 'Restore the complete original targets below.'}{' '}
        No content or classification changes are requested.
      </p>
      <div>
        <b>Directories to create first</b>{' '}
        {directories.length === 0 ? (
          'None. All required parent directories already exist.'
        ) : (
          <ul aria-label="Required directory creations">
            {directories.map((directory) => (
              <li key={directory}>
                <code>
                  <PathText path={directory} />
                </code>
              </li>
            ))}
          </ul>
        )}
      </div>
      <table className="target-table target-table--moves">
        <caption className="visually-hidden">Complete Trash move targets</caption>
        <thead>
          <tr>
            <th className="target-detail">Effect set</th>
            <th className="target-path">From</th>
            <th className="target-path">To</th>
            <th className="target-detail">Kind</th>
            <th className="target-detail">Classification (unchanged)</th>
            <th className="target-detail">Provenance</th>
            <th className="target-detail">Planned outcome</th>
          </tr>
        </thead>
        <tbody>
          {moves.map(({ role, node_count, targets }) => (
            <Fragment key={role}>
              {targets.map((target) => (
                <tr key={target.source_path}>
                  <td className="target-detail">
                    {ROLES[role]} ({node_count} targets)
                  </td>
                  <td className="target-path">
                    <code>
                      <PathText path={target.source_path} />
                    </code>
                  </td>
                  <td className="target-path">
                    <code>
                      <PathText path={target.destination_path} />
                    </code>
                  </td>
                  <td className="target-detail">{target.kind}</td>
                  <td className="target-detail">
                    {target.classification ?? 'Unclassified (null)'}
                  </td>
                  <td className="target-detail">
                    {target.linked_source_path === null ? (
                      'Not linked (null)'
                    ) : (
                      <>
                        Linked to{' '}
                        <code>
                          <PathText path={target.linked_source_path} />
                        </code>
                      </>
                    )}
                  </td>
                  <td className="target-detail">{isDeleting ? 'Move to Trash' : 'Restore'}</td>
                </tr>
              ))}
            </Fragment>
          ))}
        </tbody>
      </table>
      <div className="exact-notes">
        <p>
          {moves.length} moves, {targetCount} complete targets, {directories.length} required
          directory creations. Nothing is omitted.
        </p>
        <p>
          Each directory creation and move is a separate effect. A later failure can leave earlier
          confirmed changes; unconfirmed effects must not be repeated.
        </p>
        <p>
          Linked provenance names the original document. If that document is also moved below, its
          original identity follows that reviewed move.
        </p>
      </div>
    </section>
  )
}
