/*
 * Shows a workflow file as a drawn graph above its source text. The graph is read from the text
 * itself first; a workflow bound to the document is looked up alongside and steps in when the text
 * yields no graph. That workflow also provides a title and the link to its page. If neither source
 * has a graph, a message with the reader's problem takes the canvas's place and the source starts
 * open.
 */
import { Maximize2 } from 'lucide-react'
import { type ReactNode, use, useMemo } from 'react'
import { Button, buttonClassName } from '@renderer/kit/controls/Button'
import { Disclosure } from '@renderer/kit/controls/Disclosure'
import { Link } from '@renderer/kit/router/Router'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import { useConnection } from '@renderer/services/session/connection'
import { useIsMainWindow } from '@renderer/services/session/windowBootstrap'
import { useResource } from '@renderer/services/reading/useResource'
import { WorkflowCanvas } from '../canvas/WorkflowCanvas'
import { findBoundWorkflow, graphOfRevision } from './boundWorkflow'
import { WorkflowFileTabsContext } from './fileTabs'
import { readWorkflowFileGraph } from './readWorkflowFileGraph'
import './WorkflowFilePreview.css'

export interface WorkflowFilePreviewProps {
  document: LoomwellDocument
  /** Only the search of the whole company shows the file: whose workflow it is, is nobody's business. */
  companyWide: boolean
  /** In a tab of its own it fills that. */
  presentation?: 'inline' | 'tab'
  /** The file's text. */
  children: ReactNode
}

const PENDING_POLL_MS = 2000

/** A `.wf.yaml` file as the steps that it describes. */
export function WorkflowFilePreview(props: WorkflowFilePreviewProps) {
  const { document, companyWide, presentation = 'inline', children } = props
  const { content, id, path, revision } = document
  const isInline = presentation === 'inline'
  // Null where the surroundings have no tabs, and then the button that opens one is left out.
  const tabs = use(WorkflowFileTabsContext)
  const isMainWindow = useIsMainWindow()
  const connection = useConnection()
  const file = useMemo(() => readWorkflowFileGraph(content), [content])
  // Nobody misses a workflow that cannot be found: the file says enough.
  const { data: workflow } = useResource(
    connection && !companyWide
      ? (signal) => findBoundWorkflow(connection.transport, id, signal)
      : null,
    {
      key: `${id} ${revision}`,
      // Asks again only while the deployment is still validating the source, since its graph may
      // become usable without a new revision of the document.
      pollMs: (found) => (found?.source?.validation_state === 'pending' ? PENDING_POLL_MS : null),
    },
  )
  // The text wins over the deployment. The workflow's graph counts only if it was validated for
  // exactly this revision, so an older drawing never stands above newer text.
  const graph = file.graph ?? (workflow && graphOfRevision(workflow, revision))
  // Uses `||` so that an empty name or title falls through to the next one, down to the path. A
  // tab opened from here gets the same title.
  const title =
    file.graph?.name || workflow?.title || document.title || document.displayName || path

  // The canvas only displays here: nothing is selected and a selection is ignored. Inline, the
  // source starts open below it; in a tab it starts closed as long as there is a graph.
  return (
    <div className={`workflow-file workflow-file--${presentation}`}>
      <header>
        <h2>{title}</h2>
        {isInline && graph && tabs && (
          <Button
            variant="ghost"
            aria-label="Open Workflow in tab"
            onClick={() => tabs.open({ documentId: id, path, title })}
          >
            <Maximize2 />
            Open to view
          </Button>
        )}
        {workflow && isMainWindow && (
          <Link className={buttonClassName()} to={`/workflows/${encodeURIComponent(workflow.id)}`}>
            Open Workflow
          </Link>
        )}
      </header>
      {graph ? (
        <WorkflowCanvas
          graph={graph}
          initialView="overview"
          selectedNodeId={null}
          onSelectNode={() => {}}
          scrollsWithPage={isInline}
        />
      ) : (
        <p role="status">Unable to preview this Workflow. {file.problem}</p>
      )}
      <Disclosure label="YAML source" isInitiallyOpen={isInline || !graph}>
        {children}
      </Disclosure>
    </div>
  )
}
