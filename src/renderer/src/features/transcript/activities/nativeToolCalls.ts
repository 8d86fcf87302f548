import { textOf } from '@shared/json/records'
import type { ActivityPayload } from './activityPayload'
import { isNativeGmailActivityTool } from './toolCopy/gmailToolCopy'
import { isWorkflowToolName } from './toolCopy/workflowToolCopy'

const SHAREPOINT_READ = 'readMicrosoftSharePointFile'

/** Tools that report "running" first and their outcome later, under one call id. */
export const isPhasedConnectorTool = (tool: string): boolean =>
  tool === SHAREPOINT_READ || isNativeGmailActivityTool(tool)

function workKeyFamily(tool: string, hasAction: boolean): string | undefined {
  if (tool === 'readDocument' || tool === 'readDocumentByPath') return 'native-read'
  if (!hasAction) return undefined
  if (isNativeGmailActivityTool(tool)) return 'native-google'
  if (tool === SHAREPOINT_READ) return 'native-sharepoint'
  return isWorkflowToolName(tool) ? 'native-workflow' : undefined
}

/** The key under which all reports of one native tool call update one piece of a turn's work. */
export function nativeActivityWorkKey(activity: ActivityPayload): string | undefined {
  const callId = textOf(activity.call_id)
  const family = workKeyFamily(textOf(activity.tool) ?? '', Boolean(textOf(activity.action)))
  return callId && family ? `${family}:${callId}` : undefined
}
