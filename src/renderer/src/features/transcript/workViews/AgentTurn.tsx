import type { ComponentProps, ReactNode, Ref } from 'react'
import { MarkdownMessage } from '@renderer/features/markdown'
import { GoogleWorkspaceCards } from '../googleFiles/GoogleWorkspaceCards'
import { FileChangeDetails } from '../messages/results/FileChangeDetails'
import { WorkflowOutputCard } from '../messages/results/WorkflowOutputCard'
import { workflowOutputKey } from '../turnWork/workflowOutputs'
import { ActivityList } from './ActivityList'
import './AgentTurn.css'
import type { ShownTurn } from './shownTurn'
import { TurnFailure } from './TurnFailure'
import type { TurnResults } from './turnResults'
import { WorkDisclosure } from './WorkDisclosure'
import type { TurnMarkdown } from './WorkRounds'

export interface AgentTurnProps extends ResultActions {
  ref?: Ref<HTMLElement>
  turn: ShownTurn
  stoppedAtMs?: number
  showReasoning?: boolean
  markdown?: TurnMarkdown
  /** The work of a turn that is over is still to be read, or cannot be. */
  missingWork?: 'loading' | 'refused'
  /** What the answer does not say of itself. */
  note?: string
  /** The last line: what happens now, later the actions of the answer. Both are equally high. */
  children?: ReactNode
}

/** Stands where the answer may be when the work alone can tell of one. */
const MissingWork = ({ isRefused }: { isRefused: boolean }) => (
  <p className="turn-note" role={isRefused ? 'alert' : 'status'}>
    {isRefused ? 'Unable to load saved work for this turn.' : 'Loading saved work…'}
  </p>
)

/**
 * One turn of an agent: its work, its answer and what it left behind. Under one key, a turn that ends keeps
 * the answer that is drawn already; only the work folds away.
 */
export function AgentTurn({
  ref,
  turn,
  stoppedAtMs,
  showReasoning,
  markdown,
  missingWork,
  note,
  children,
  ...resultActions
}: AgentTurnProps) {
  const { answer, failure, driveSearches, results } = turn
  const placeholder = missingWork && <MissingWork isRefused={missingWork === 'refused'} />
  return (
    <section ref={ref} className="agent-turn" aria-label="Agent turn work">
      <WorkDisclosure
        turn={turn}
        stoppedAtMs={stoppedAtMs}
        showReasoning={showReasoning}
        markdown={markdown}
        placeholder={answer ? placeholder : undefined}
      />
      {!answer && placeholder}
      {driveSearches.length > 0 && (
        <div className="drive-searches" role="region" aria-label="Google Drive searches">
          <ActivityList rows={driveSearches} variant="live" />
        </div>
      )}
      {answer && <MarkdownMessage {...markdown} text={answer} renderChatBlocks />}
      {note && <p className="turn-note">{note}</p>}
      {failure && <TurnFailure message={failure} />}
      <TurnResultsArea results={results} {...resultActions} />
      {children}
    </section>
  )
}

/** What can be done with the results of a turn. Whatever nobody takes care of is not offered. */
interface ResultActions {
  fileActions?: Omit<ComponentProps<typeof FileChangeDetails>, 'changes'>
  workflowActions?: Omit<ComponentProps<typeof WorkflowOutputCard>, 'output'>
}

/** What a turn left behind, below its answer. */
function TurnResultsArea({
  results,
  fileActions,
  workflowActions,
}: ResultActions & { results: TurnResults }) {
  const { fileChanges, workflowOutputs, rows, spreadsheets, documents, googleLinks } = results
  if (Object.values(results).every(({ length }) => length === 0)) return null
  return (
    <div className="turn-results" role="region" aria-label="Agent activity results">
      {fileChanges.length > 0 && <FileChangeDetails changes={fileChanges} {...fileActions} />}
      {workflowOutputs.map((output) => (
        <WorkflowOutputCard key={workflowOutputKey(output)} output={output} {...workflowActions} />
      ))}
      <GoogleWorkspaceCards {...{ spreadsheets, documents }} links={googleLinks} />
      <ActivityList rows={rows} variant="live" />
    </div>
  )
}
