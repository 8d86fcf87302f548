/*
 * Renders an edit of a Google document for a person to check: which document and tab it touches,
 * then its replacements in the order given, each with the text before and after, and last the
 * Google account if one is named. The facts are unchecked JSON, so titles, ids and the account go
 * through textOf before they are shown. Nothing is judged here: whether enough is shown to allow
 * the edit is decided by isWholeEffectShown in exactPreview.
 */
import { ExactText } from '@renderer/kit/controls/ExactText'
import { textOf } from '@shared/json/records'
import '../exactReview/exactReview.css'
import './exactEdit.css'
import type { GoogleDocEdit } from './exactPreview'

interface PlaceProps {
  label: string
  title: unknown
  id: unknown
}

/**
 * Title and id are shown independently of each other, so an id without a title still appears, in
 * brackets after the label. With neither, the label goes too, and no empty "Tab:" is left behind.
 */
function Place({ label, title, id }: PlaceProps) {
  const [name, code] = [textOf(title), textOf(id)]
  if (!name && !code) return null
  return (
    <span>
      {label}: <b>{name && <ExactText isName text={name} />}</b>{' '}
      {code && (
        <code>
          (<ExactText isName text={code} />)
        </code>
      )}
    </span>
  )
}

/** What an edit changes in a Google document, and in which one. */
export function GoogleDocChanges({ edit: { facts, replacements } }: { edit: GoogleDocEdit }) {
  const { document_title, document_id, tab_title, tab_id } = facts
  const account = textOf(facts.account_email)
  return (
    <section className="exact-review" aria-label="Exact Google Docs edit" tabIndex={0}>
      <div className="exact-facts">
        <Place label="Document" title={document_title} id={document_id} />
        <Place label="Tab" title={tab_title} id={tab_id} />
      </div>
      <ol className="google-doc-edits">
        {replacements.map(({ search, replace, replaceAll }, index) => (
          <li key={index}>
            {replaceAll ? 'Replace all matches' : 'Replace exactly once'}
            <div className="exact-edit">
              <span>Before: </span>
              <code>
                <ExactText text={search} />
              </code>
              <span>After: </span>
              {replace ? (
                <code>
                  <ExactText text={replace} />
                </code>
              ) : (
                <span>(delete the matched text)</span>
              )}
            </div>
          </li>
        ))}
      </ol>
      {account && (
        <p className="exact-notes">
          Google account: <ExactText isName text={account} />
        </p>
      )}
    </section>
  )
}
