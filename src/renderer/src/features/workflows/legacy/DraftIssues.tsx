/*
 * Tells in one line how a draft stands and, while there are issues, offers a button that opens a
 * panel with their messages. Button and panel depend on the same list, so both go away when it is
 * empty. While the Builder writes, its line replaces the summary, but the issues can still be
 * opened.
 */
import { Check, ChevronDown, CircleAlert } from 'lucide-react'
import { useRef, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { FloatingPanel } from '@renderer/kit/controls/FloatingPanel'
import type { WorkflowIssue } from '@renderer/services/loomwell/workflows/workflow'
import { issueSummary } from './wording'

interface DraftIssuesProps {
  issues: readonly WorkflowIssue[]
  /** The Builder changes the draft. */
  isLocked: boolean
}

/** How the draft stands, and on request what it lacks. */
export function DraftIssues({ issues, isLocked }: DraftIssuesProps) {
  const toggle = useRef<HTMLButtonElement>(null)
  // Nothing here resets this when the issues run out: an open panel goes with them and shows again
  // as soon as there are new ones.
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <p role="status">
        {issues.length === 0 && <Check />}
        {isLocked ? 'Builder is updating the Draft…' : issueSummary(issues)}
      </p>
      {issues.length > 0 && (
        <Button
          ref={toggle}
          variant="ghost"
          className="issue-badge"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          <CircleAlert />
          What needs attention
          <ChevronDown />
        </Button>
      )}
      {isOpen && issues.length > 0 && (
        <FloatingPanel
          label="What needs attention"
          className="issue-panel legacy-issues"
          anchorRef={toggle}
          onClose={() => setIsOpen(false)}
        >
          <ul>
            {issues.map(({ message }, place) => (
              <li key={place}>
                <CircleAlert />
                {message}
              </li>
            ))}
          </ul>
        </FloatingPanel>
      )}
    </>
  )
}
