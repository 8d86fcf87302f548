/*
 * Draws the two read-only reviews of a classification change as tables of exact targets. Both
 * components take a review whose type is derived from the checks in classificationReviews, so they
 * test nothing again and hold no state: what the review says goes straight into the markup. In
 * both, a target's `before` is the present level and `after` the one it will get, with null
 * standing for no classification. Paths go through the exact text controls, since the reader
 * decides on precisely these targets. Undo rows all change something, whereas folder rows may be
 * unchanged and say so.
 */
import { classNames } from '@renderer/kit/controls/classNames'
import { ExactText, PathText } from '@renderer/kit/controls/ExactText'
import '../exactReview/exactReview.css'
import '../exactReview/targetTable.css'
import type { Classification } from '../exactReview/reviewValues'
import type { FolderReview, UndoReview } from './classificationReviews'

/**
 * React draws null as nothing, so an empty cell would hide the fact that a target has no level.
 * nameOf(null) gives 'Unclassified (null)', while nameOf('public') stays 'public'.
 */
const nameOf = (level: Classification) => level ?? 'Unclassified (null)'

const Path = ({ path }: { path: string }) => (
  <code>
    <PathText path={path} />
  </code>
)

/** Sets documents back to the classification that they had. */
export function UndoChanges({ review }: { review: UndoReview }) {
  // The level to restore is `after`, not `before`: a target with before 'internal' and after null
  // reads "internal", then "Unclassified (null)". The review's check refuses an empty list,
  // repeated paths and targets whose two levels are equal, so this table needs no empty state and
  // no mark for unchanged rows.
  const { original_kind, original_operation_id, root_path, targets, undo_expires_at } = review
  // The path can serve as the row key because the check lets no path occur twice. The deadline is
  // printed as the proposal writes it, without conversion to local time.
  return (
    <section className="exact-review" aria-label="Exact classification Undo" tabIndex={0}>
      <p>
        All {targets.length} targets below will be restored. Targets may now be outside the original
        root.
      </p>
      <table className="target-table">
        <caption className="visually-hidden">Exact classification changes</caption>
        <thead>
          <tr>
            <th className="target-path">Current target path</th>
            <th className="target-level">Current classification</th>
            <th className="target-level">Restore to</th>
            <th className="target-detail">Provenance</th>
          </tr>
        </thead>
        <tbody>
          {targets.map(({ path, before, after, source_path }) => (
            <tr key={path}>
              <td className="target-path">
                <Path path={path} />
              </td>
              <td className="target-level">{nameOf(before)}</td>
              <td className="target-level is-result">{nameOf(after)}</td>
              <td className="target-detail target-origin">
                {source_path === null ? (
                  'Direct classification'
                ) : (
                  <>
                    Linked to <Path path={source_path} />
                  </>
                )}
              </td>
            </tr>
          ))}
        </tbody>
      </table>
      <div className="exact-notes">
        <p>
          <b>Original {original_kind} classification</b>
        </p>
        <p>
          Operation root (current path): <Path path={root_path} />
        </p>
        <p>
          Original operation:{' '}
          <code>
            <ExactText isName text={original_operation_id} />
          </code>
        </p>
        <p>
          Undo deadline: <time dateTime={undo_expires_at}>{undo_expires_at}</time>
        </p>
      </div>
    </section>
  )
}

/** Gives everything in a folder one classification. */
export function FolderChanges({ review }: { review: FolderReview }) {
  // Unlike an undo, a folder review may have no targets at all, or targets that already have the
  // requested level.
  const { classification, root_path, targets } = review
  // The comparison of before and after is made twice in a row, for its class and for the Effect
  // cell, and the two must stay alike. With 'internal' requested, a selected target at null reads
  // "Selected in folder" and "Will change"; one outside the folder that is already internal reads
  // "Propagated outside folder" and "Unchanged".
  return (
    <section className="exact-review" aria-label="Exact folder classification" tabIndex={0}>
      <div className="exact-facts">
        <span>
          Folder:{' '}
          <b>
            <ExactText isName text={root_path} />
          </b>
        </span>
        <span>
          Requested classification: <b>{classification}</b>
        </span>
      </div>
      {targets.length === 0 ? (
        <p>The folder has no classification targets. No change will be made.</p>
      ) : (
        <table className="target-table">
          <caption className="visually-hidden">Complete folder classification targets</caption>
          <thead>
            <tr>
              <th className="target-path">Target path</th>
              <th className="target-level">Current classification</th>
              <th className="target-level">Set to</th>
              <th className="target-detail">Provenance</th>
              <th className="target-effect">Effect</th>
            </tr>
          </thead>
          <tbody>
            {targets.map(({ path, before, after, selected, source_path }) => (
              <tr key={path} className={classNames(before === after && 'is-unchanged')}>
                <td className="target-path">
                  <Path path={path} />
                </td>
                <td className="target-level">{nameOf(before)}</td>
                <td className="target-level is-result">{nameOf(after)}</td>
                <td className="target-detail target-origin">
                  {selected ? 'Selected in folder' : 'Propagated outside folder'}
                  {source_path !== null && (
                    <>
                      ; linked to <Path path={source_path} />
                    </>
                  )}
                </td>
                <td className="target-effect">{before === after ? 'Unchanged' : 'Will change'}</td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
      <p className="exact-notes">
        All {targets.length} targets are below, including unchanged targets and linked targets
        outside the folder.
      </p>
    </section>
  )
}
