import { memo } from 'react'
import { AgentRunAnswer } from '@renderer/features/agentRuns'
import { parseJson } from '@shared/json/records'
import { indentJson } from './indentJson'
import './workflowRuns.css'

const NO_LINKS = {}

interface WorkflowMessageProps {
  text: string
  plainText?: boolean
}

/** What an agent of a workflow was given, or has written. Records are laid out; no word is changed. */
export const WorkflowMessage = memo(function WorkflowMessage({
  text,
  plainText = false,
}: WorkflowMessageProps) {
  const data = parseJson(text)
  const isRecorded = typeof data === 'object' && data !== null
  if (!plainText && !isRecorded) return <AgentRunAnswer text={text} links={NO_LINKS} />
  return <pre className="workflow-message">{isRecorded ? indentJson(text) : text}</pre>
})
