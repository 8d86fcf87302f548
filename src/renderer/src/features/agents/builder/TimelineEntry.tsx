/*
 * Turns one timeline row into markup, choosing by the kind of the row. Requests and answers go to
 * shared components, tool calls, validations, errors and ends become a step with a state, and
 * commits and repairs become notes. Ids of agents and connectors pass through the lookups in
 * `names` before they are shown. The component is memoised by identity, so a row must be replaced,
 * not mutated, for its change to appear.
 */
import { FilePen, GitCommitHorizontal, Wrench } from 'lucide-react'
import { memo, type ReactNode } from 'react'
import {
  BuilderAnswer,
  BuilderRequest,
  BuilderStep,
  BuilderSteps,
  type StepState,
} from '@renderer/features/builder'
import { plainWords } from '@renderer/kit/lib/plainWords'
import { ChangeList } from '../draft/ChangeList'
import { type NameOf, shownChanges } from '../draft/changes'
import type { TimelineRow, ToolRow } from './timeline'
import './TimelineEntry.css'

/**
 * Handed to `plainWords` together with the operation; wording for an operation without an entry is
 * left to that function.
 */
const OPERATION_LABELS: Readonly<Record<string, string>> = {
  list_agents: 'List agents',
  read_agent: 'Read agent',
  update_agent: 'Update agent',
  validate_agent: 'Validate agent',
  discard_agent: 'Discard agent',
  list_model_catalogue: 'List models',
  list_capability_catalogue: 'List capability',
  list_mcp_catalogue: 'List connectors',
  list_space_catalogue: 'List spaces',
}

/**
 * Holds just the endings that do not look done. The lookup falls back to 'done', so 'succeeded'
 * needs no entry, and a status that is new here would look done as well.
 */
const END_STATES: Readonly<Record<string, StepState>> = { failed: 'failed', stopped: 'stopped' }

/** What people call the agents and connectors that the Builder names by their ids. */
export interface BuilderNames {
  agent: NameOf
  connector: NameOf
}

interface TimelineEntryProps {
  row: TimelineRow
  /** Keep the record while the names are the same. */
  names: BuilderNames
}

/** One entry of a chat with the Agent Builder; only an entry that changes is drawn again. */
export const TimelineEntry = memo(function TimelineEntry({ row, names }: TimelineEntryProps) {
  // A kind that is added to `TimelineRow` needs its own case, since the function would otherwise
  // end without returning markup.
  switch (row.kind) {
    case 'request':
      return <BuilderRequest text={row.text} />
    case 'answer':
      return <BuilderAnswer text={row.text} />
    case 'tool':
      return <ToolCall row={row} names={names} />
    case 'changes': {
      const agent = names.agent(row.selector)
      return (
        <article className="builder-changes" aria-label={`Draft changes for ${agent}`}>
          <header>
            <FilePen aria-hidden="true" />
            <span className="visually-hidden">Draft · {row.operation}</span>
            <b>
              {agent} · version {row.version}
            </b>
          </header>
          <ChangeList changes={shownChanges(row.changes, names.connector)} />
        </article>
      )
    }
    // The list appears only for an invalid draft with at least one error, so no empty list is
    // drawn. The index serves as key, which stays unique even when two errors carry the same
    // message.
    case 'validation':
      return (
        <Step state={row.valid ? 'done' : 'failed'}>
          <span className="visually-hidden">
            Validation · {names.agent(row.selector)} · version {row.draft_version}{' '}
          </span>
          {row.valid ? 'Draft is valid.' : 'Draft needs attention.'}
          {!row.valid && row.errors.length > 0 && (
            <ul className="builder-errors">
              {row.errors.map(({ message }, index) => (
                <li key={index}>{message}</li>
              ))}
            </ul>
          )}
        </Step>
      )
    // State and code are joined after empty ones are dropped, so a commit without a code shows no
    // dangling dot.
    case 'commit':
      return (
        <Note icon={<GitCommitHorizontal />} title={`Commit · ${names.agent(row.selector)}`}>
          {[row.state, row.code].filter(Boolean).join(' · ')}
          <small>Draft version {row.draft_version}.</small>
        </Note>
      )
    case 'repair':
      return (
        <Note icon={<Wrench />} title="Repair">
          {row.state}
          <small>{row.reason ?? 'Repair status updated.'}</small>
        </Note>
      )
    case 'error':
      return (
        <Step state="failed">
          <b>{row.message}</b>
          <small>
            {row.code}
            {row.retryable && ' · Retryable'}
          </small>
        </Step>
      )
    case 'end':
      return (
        <Step state={END_STATES[row.status] ?? 'done'}>
          {row.status === 'succeeded' ? 'Builder finished.' : `Builder ${row.status}.`}
        </Step>
      )
  }
})

/**
 * Wraps a single step in a list of its own, because rows are drawn one by one and do not know
 * their neighbours.
 */
const Step = ({ state, children }: { state: StepState; children: ReactNode }) => (
  <BuilderSteps>
    <BuilderStep state={state}>{children}</BuilderStep>
  </BuilderSteps>
)

/** What went on in the deployment by itself. */
const Note = ({
  icon,
  title,
  children,
}: {
  icon: ReactNode
  title: string
  children: ReactNode
}) => (
  <div className="builder-note">
    {icon}
    <b>{title}</b>
    {children}
  </div>
)

function ToolCall({
  row: { operation, subject, state },
  names,
}: {
  row: ToolRow
  names: BuilderNames
}) {
  // The subject is shown only when it adds something. For `read_agent` the subject "read agent"
  // equals the operation with spaces for underscores and is left out, while an agent's id differs
  // and is looked up in `names`.
  const isNamed = subject !== null && subject !== operation.replaceAll('_', ' ')
  return (
    <Step state={state}>
      {plainWords(operation, OPERATION_LABELS)}
      {isNamed && (
        <>
          <span className="visually-hidden"> -</span> <b>{names.agent(subject)}</b>
        </>
      )}
      {state === 'failed' && <em>Failed</em>}
    </Step>
  )
}
