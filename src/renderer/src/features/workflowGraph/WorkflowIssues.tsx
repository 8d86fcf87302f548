/*
 * Shows how many issues a draft has on a button that opens and closes a floating panel, where each
 * issue has a link that passes its node id to the parent. With no issues a plain label stands
 * there instead, so nothing can be opened. Whether the panel is open is kept here; the issues and
 * what a link leads to belong to the parent.
 */
import { counted } from '@shared/text/counted'
import { ArrowUpRight, Check, ChevronDown, CircleAlert } from 'lucide-react'
import { useRef, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { FloatingPanel } from '@renderer/kit/controls/FloatingPanel'
import type { ShownIssue } from './issues'
import './WorkflowIssues.css'

interface WorkflowIssuesProps {
  issues: readonly ShownIssue[]
  /** Gets the step that an issue concerns; null when it concerns none. */
  onOpen(nodeId: string | null): void
}

/**
 * The path is checked before the node id, so an issue under the trigger reads "Open schedule" even
 * if it also has a node id.
 */
const openLabel = ({ nodeId, path }: ShownIssue) =>
  path.startsWith('trigger') ? 'Open schedule' : nodeId ? 'Open node' : 'Open details'

/** How many issues a draft has, and on request which ones. */
export function WorkflowIssues({ issues, onOpen }: WorkflowIssuesProps) {
  const badge = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  // This return must stay below the hooks: React needs the same hooks in each render, also when
  // the count falls from 2 to 0.
  if (issues.length === 0) {
    return (
      <span className="issue-badge">
        <Check />
        Ready to activate
      </span>
    )
  }
  return (
    <>
      <Button
        ref={badge}
        variant="ghost"
        className="issue-badge"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <CircleAlert />
        {counted(issues.length, 'issue')}
        <ChevronDown />
      </Button>
      {isOpen && (
        <FloatingPanel
          label="Workflow needs attention"
          className="issue-panel"
          anchorRef={badge}
          onClose={() => setIsOpen(false)}
        >
          <b>Workflow needs attention</b>
          <p>Fix these draft issues before saving or activating.</p>
          <ul>
            {issues.map((issue, place) => (
              <li key={place}>
                <CircleAlert />
                {issue.text}
                <Button
                  variant="link"
                  onClick={() => {
                    setIsOpen(false)
                    onOpen(issue.nodeId)
                  }}
                >
                  {openLabel(issue)}
                  <ArrowUpRight />
                </Button>
              </li>
            ))}
          </ul>
        </FloatingPanel>
      )}
    </>
  )
}
