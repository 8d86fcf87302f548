import { useMemo } from 'react'
import { compareLines } from '@renderer/features/comparison'
import type { ShownChange } from './changes'
import './ChangeList.css'

/** What has changed of an agent: each field as it was, and as it is now. */
export const ChangeList = ({
  label,
  changes,
}: {
  label?: string
  changes: readonly ShownChange[]
}) => (
  <ul className="change-list" aria-label={label}>
    {changes.map(({ field, before, after }) => (
      <li key={field}>
        <b>{field}</b>
        {before?.includes('\n') || after?.includes('\n') ? (
          <ChangedLines before={before ?? ''} after={after ?? ''} />
        ) : (
          <>
            <span>{before || 'Empty'}</span>
            <span>
              <i aria-hidden="true">→</i>
              {after || 'Empty'}
            </span>
          </>
        )}
      </li>
    ))}
  </ul>
)

const SIGNS = { removed: '−', added: '+' } as const

/** The lines of a longer text that are not the same. */
function ChangedLines({ before, after }: { before: string; after: string }) {
  const lines = useMemo(() => compareLines(`${before}\n`, `${after}\n`), [before, after])
  return lines.map(({ kind, text }, index) =>
    kind === 'context' || !text.trim() ? null : (
      <span key={index} className={`change-line--${kind}`}>
        <i role="img" aria-label={kind}>
          {SIGNS[kind]}
        </i>
        {text.trimEnd()}
      </span>
    ),
  )
}
