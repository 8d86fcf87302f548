/*
 * Renders a read-only description of the trigger or one node of a workflow graph, followed by the
 * validation issues that concern it. The selected id decides the branch: the trigger's id is
 * tested first, then the nodes, and an id found in neither gives a hint to select something. Node
 * details start with title and ID and add parts according to type guards, with agent nodes getting
 * the longest set. scheduleText is exported apart, as a plain function from trigger to text that
 * needs no rendering.
 */
import type { ReactNode } from 'react'
import {
  normalizeWorkflowText,
  shownIssues,
  workflowNodeTitle,
  WorkflowRoutes,
  workflowTriggerIntent,
} from '@renderer/features/workflowGraph'
import {
  type AgentNode,
  isAgentNode,
  isEndNode,
  isReviewNode,
  type WorkflowGraph,
  type WorkflowNode,
  type WorkflowTrigger,
} from '@renderer/services/loomwell/workflows/graph'
import type { WorkflowIssue } from '@renderer/services/loomwell/workflows/workflow'
import { capabilityText } from './capabilityText'
import './StepDetails.css'
import { stepIssues } from './stepIssues'

interface StepDetailsProps {
  graph: WorkflowGraph
  /** Those of the whole draft. */
  issues: readonly WorkflowIssue[]
  selectedId: string
}

/** How the trigger or a step is set up. Only the Builder changes it. */
export function StepDetails({ graph, issues, selectedId }: StepDetailsProps) {
  const node = graph.nodes.find(({ id }) => id === selectedId)
  const isTrigger = selectedId === graph.trigger.id
  // stepIssues also matches on the bare id, so an id that is no longer in the graph could still
  // find issues; the test keeps those from showing under the hint.
  const own = isTrigger || node ? stepIssues(issues, graph, selectedId) : []
  return (
    <section className="step-details" aria-label="Workflow node details">
      {isTrigger ? (
        <TriggerDetails trigger={graph.trigger} />
      ) : node ? (
        <NodeDetails node={node} />
      ) : (
        <p>Select the Workflow Trigger or a Workflow node to inspect its details.</p>
      )}
      {own.length > 0 && (
        <div role="status">
          <h4>Validation for this selection</h4>
          <ul>
            {shownIssues(graph, own).map(({ text }, place) => (
              <li key={place}>{text}</li>
            ))}
          </ul>
        </div>
      )}
    </section>
  )
}

const Field = ({ label, children }: { label: string; children: ReactNode }) => (
  <div>
    <h4>{label}</h4>
    {children}
  </div>
)

const List = ({ items }: { items: readonly ReactNode[] }) => (
  <ul>
    {items.map((item, place) => (
      <li key={place}>{item}</li>
    ))}
  </ul>
)

function TriggerDetails({ trigger }: { trigger: WorkflowTrigger }) {
  // Any type but "webhook" is labelled as a schedule.
  const isWebhook = trigger.type === 'webhook'
  const title = isWebhook ? 'Webhook Trigger' : 'Schedule Trigger'
  return (
    <>
      <h3>{normalizeWorkflowText(trigger.label) || title}</h3>
      <Field label="Stable ID">
        <code>{trigger.id}</code>
      </Field>
      <Field label={isWebhook ? 'Source' : 'Schedule'}>
        <p>{scheduleText(trigger)}</p>
      </Field>
    </>
  )
}

/** Older drafts may say how often a workflow runs, but not at what time. */
export function scheduleText(trigger: WorkflowTrigger): string {
  // Without a cadence all three are undefined, and the text comes from workflowTriggerIntent.
  const { kind, recurrence, timezone } = trigger.cadence ?? {}
  const type = recurrence?.type
  // Compared with undefined, not by truth, so that hour 0 and minute 0, midnight, count as a set
  // time.
  const isTimed = recurrence?.hour !== undefined && recurrence.minute !== undefined
  const isOfDays = kind === 'recurring' && (type === 'daily' || type === 'weekly')
  // The wording below is left for daily or weekly recurring schedules that lack an hour or a
  // minute: weekly with hour 9 and no minute gives "Weekly schedule; time not configured".
  if (trigger.type === 'webhook' || !isOfDays || isTimed) return workflowTriggerIntent(trigger)
  const zone = timezone ? ` · ${timezone}` : ''
  return `${type === 'daily' ? 'Daily' : 'Weekly'} schedule; time not configured${zone}`
}

/**
 * A node that none of the guards accepts shows just its title and ID.
 */
function NodeDetails({ node }: { node: WorkflowNode }) {
  return (
    <>
      <h3>{workflowNodeTitle(node)}</h3>
      <Field label="Stable ID">
        <code>{node.id}</code>
      </Field>
      {isAgentNode(node) && <AgentDetails node={node} />}
      {isReviewNode(node) && (
        <Field label="Choices">
          <WorkflowRoutes node={node} />
        </Field>
      )}
      {isEndNode(node) && (
        <Field label="Outcome">
          <p>{node.outcome || 'No outcome specified.'}</p>
        </Field>
      )}
    </>
  )
}

/**
 * A profile wins over recorded capabilities, which are then not listed. An empty capabilities
 * object counts as recorded and gives an empty list, not the note.
 */
function AgentDetails({ node }: { node: AgentNode }) {
  const { capabilities, instructions, profile, scope } = node.agent
  // An empty spaces list still wins over space_ids; only null or undefined falls through.
  const spaces = scope?.spaces ?? scope?.space_ids ?? []
  return (
    <>
      <Field label="Instructions">
        <p className="step-instructions">{instructions?.trim() || 'No instructions provided.'}</p>
      </Field>
      <Field label="Sub-agent Profile">
        <p>{profile || 'Generic Agent'}</p>
      </Field>
      <Field label="Capabilities">
        {profile ? (
          <p>Inherited from the selected Sub-agent Profile.</p>
        ) : capabilities ? (
          <List
            items={Object.entries(capabilities).map(([key, value]) => capabilityText(key, value))}
          />
        ) : (
          <p>No capability policy recorded.</p>
        )}
      </Field>
      <Field label="Space scope">
        {spaces.length > 0 ? (
          <List
            items={spaces.map((space) => (
              <code key={space}>{space}</code>
            ))}
          />
        ) : (
          <p>No Spaces recorded.</p>
        )}
      </Field>
      <Field label="Routes">
        <WorkflowRoutes node={node} />
      </Field>
    </>
  )
}
