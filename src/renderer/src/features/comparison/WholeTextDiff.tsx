import { diffLines } from 'diff'
import { useLayoutEffect, useMemo, useRef } from 'react'
import type { ComparisonLine } from '@renderer/services/loomwell/comparison/comparisonResult'
import { DiffLine, digitsOf } from './UnifiedTextDiff'
import './UnifiedTextDiff.css'

/** Beyond so many changed lines, the texts have too little in common to look for it. */
const MAX_CHANGES = 4000

const linesOf = (text: string): string[] => text.match(/[^\n]*\n|[^\n]+$/g) ?? []

/** Every line of both texts, each of them once where they agree. */
export function compareLines(before: string, after: string): ComparisonLine[] {
  const parts = diffLines(before, after, { maxEditLength: MAX_CHANGES }) ?? [
    { value: before, removed: true, added: false },
    { value: after, removed: false, added: true },
  ]
  let oldLine = 0
  let newLine = 0
  return parts.flatMap(({ value, removed, added }) =>
    linesOf(value).map((text) => ({
      kind: removed ? 'removed' : added ? 'added' : 'context',
      text,
      old_line: added ? null : ++oldLine,
      new_line: removed ? null : ++newLine,
      hunk: 0,
    })),
  )
}

/** A text before and after a change, complete, opened where it changes first. */
export function WholeTextDiff({ before, after }: { before: string; after: string }) {
  const lines = useMemo(() => compareLines(before, after), [before, after])

  const list = useRef<HTMLUListElement>(null)

  useLayoutEffect(() => {
    const first = lines.findIndex(({ kind }) => kind !== 'context')
    const line = list.current?.children[first - 1]
    if (list.current && line instanceof HTMLElement)
      list.current.scrollTop = line.offsetTop - list.current.offsetTop
  }, [lines])

  return (
    <ul
      ref={list}
      className="text-diff text-diff--whole"
      aria-label="Text changes"
      tabIndex={0}
      style={{ '--digits': digitsOf(lines) }}
    >
      {lines.map((line, index) => (
        <DiffLine key={index} line={line} isNewHunk={false} />
      ))}
    </ul>
  )
}
