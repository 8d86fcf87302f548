import { isUuid } from '@shared/ids/uuid'
import { isRecord, parseJson } from '@shared/json/records'

/** Points an agent to an existing workflow. */
export interface WorkflowPromptReference {
  workflow_id: string
  title: string
  source_path: string | null
}

const INSTRUCTION =
  'Help me change my existing Workflow. Read its current Draft first; keep saved execution unchanged.\n'
const SEPARATOR = `\n\n${INSTRUCTION}`

/** The text that tells an agent which workflow a prompt is about. The composer puts it after the prompt. */
export const workflowPromptContext = ({
  workflow_id,
  title,
  source_path,
}: WorkflowPromptReference): string =>
  INSTRUCTION + JSON.stringify({ workflow_id, title, source_path })

function readReference(payload: string): WorkflowPromptReference | undefined {
  const value = parseJson(payload)
  if (!isRecord(value)) return undefined
  const { workflow_id, title, source_path } = value
  if (!isUuid(workflow_id) || typeof title !== 'string' || !title.trim()) return undefined
  if (source_path !== null && typeof source_path !== 'string') return undefined
  const reference = { workflow_id, title, source_path }
  return workflowPromptContext(reference) === INSTRUCTION + payload ? reference : undefined
}

/**
 * Separates what a person typed from the workflow references at its end. The suffix is kept to the letter,
 * so that an edited prompt goes out with the same references.
 */
export function splitWorkflowPromptContext(message: string) {
  const workflows: WorkflowPromptReference[] = []
  let end = message.length
  while (end > SEPARATOR.length) {
    const start = message.lastIndexOf(SEPARATOR, end - SEPARATOR.length)
    const reference =
      start > 0 ? readReference(message.slice(start + SEPARATOR.length, end)) : undefined
    if (!reference) break
    workflows.unshift(reference)
    end = start
  }
  return { text: message.slice(0, end), suffix: message.slice(end), workflows }
}
