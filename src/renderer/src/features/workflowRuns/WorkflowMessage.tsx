import { AgentRunAnswer } from '@renderer/features/agentRuns'
import { parseJson } from '@shared/json/records'
import './workflowRuns.css'

const NO_LINKS = {}

/** What an agent of a workflow was given, or has written. Records are laid out; no word is changed. */
export function WorkflowMessage({
  text,
  plainText = false,
}: {
  text: string
  plainText?: boolean
}) {
  const data = parseJson(text)
  const isRecorded = typeof data === 'object' && data !== null
  if (!plainText && !isRecorded) return <AgentRunAnswer text={text} links={NO_LINKS} />
  return <pre className="workflow-message">{isRecorded ? JSON.stringify(data, null, 2) : text}</pre>
}
