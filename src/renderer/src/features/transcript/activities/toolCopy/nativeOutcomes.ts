import { isOperationId } from '@shared/ids/operationId'
import type { LiveActivity } from '../liveActivity'
import { humanizeMcpToolName } from './mcpToolName'
import type { ToolCallActivityCopy } from './toolActivityCopy'

/** In place of a message, these say that the activity reports how a tool call of the deployment ended. */
const STOCK_OUTCOME = 'native_stock_outcome'
const MCP_OUTCOME = 'native_mcp_outcome'

const STOCK_OUTCOME_LABELS: ReadonlyMap<string | undefined, string> = new Map(
  Object.entries({
    sendNotification: 'Notification sent',
    updateNotification: 'Notification updated',
    retractNotification: 'Notification retracted',
    createSchedule: 'Schedule created',
    updateSchedule: 'Schedule updated',
    deleteSchedule: 'Schedule deleted',
    revertSchedule: 'Schedule reverted',
  }),
)

/** The change that each tool reports once the knowledge base has taken it in. */
const COMMITTED_FILE_ACTIONS: ReadonlyMap<string | undefined, string> = new Map(
  Object.entries({
    createDocument: 'created',
    replaceDocument: 'edited',
    editDocument: 'edited',
    resolveDocumentConflict: 'edited',
    movePath: 'moved',
    copyPath: 'copied',
    setClassification: 'classified',
    undoClassification: 'classified',
    classifyFolder: 'classified',
    deletePath: 'deleted',
    restorePath: 'restored',
  }),
)

const MCP_TOOL = /^mcp_[0-9a-f]{32}_\w{1,12}_[0-9a-f]{8}$/

/** A file, document or folder may happen to be named like a marker. */
function isNamedLikeMarker(activity: LiveActivity): boolean {
  const { kind, tool, action, message, path, filename } = activity
  if (!isOperationId(activity.operationId)) return false
  switch (kind) {
    case 'file_change':
      return action !== undefined && COMMITTED_FILE_ACTIONS.get(tool) === action
    case 'reading':
      return filename === message && Boolean(path)
    case 'tool_call':
      return (
        tool === 'createDirectory' &&
        action === 'created' &&
        path === message &&
        filename === message
      )
    default:
      return false
  }
}

export const isNativeOutcomeMarker = (activity: LiveActivity): boolean =>
  (activity.message === STOCK_OUTCOME || activity.message === MCP_OUTCOME) &&
  !isNamedLikeMarker(activity)

function stockOutcomeRow({ tool, action }: LiveActivity): ToolCallActivityCopy | undefined {
  const effect = STOCK_OUTCOME_LABELS.get(tool)
  if (!effect) return undefined
  const iconKey = tool?.endsWith('Notification') ? 'bell' : 'write'
  switch (action) {
    case 'confirmed_effect':
      return { iconKey, label: effect }
    case 'succeeded_no_effect':
      return { iconKey, label: 'No change made' }
    case 'failed_no_effect':
      return { iconKey, label: 'Action failed; no change made' }
    default:
      return undefined
  }
}

function mcpOutcomeRow(activity: LiveActivity): ToolCallActivityCopy | undefined {
  const { tool = '', action } = activity
  if (!MCP_TOOL.test(tool) || (action !== 'completed' && action !== 'error')) return undefined
  const outcome = action === 'error' ? ' returned an error' : ''
  const server = activity.mcpServer?.trim()
  const name = humanizeMcpToolName(activity.mcpTool ?? '')
  if (server && name) return { iconKey: 'zap', prefix: server, label: `${name}${outcome}` }
  return { iconKey: 'zap', label: `Integration call${outcome || ' completed'}` }
}

/** How a tool call of the deployment ended, as far as a person needs to know. */
export function nativeTerminalOutcomeRow(activity: LiveActivity): ToolCallActivityCopy | undefined {
  const isOutcome =
    activity.kind === 'tool_call' &&
    !activity.localOperationState &&
    isOperationId(activity.operationId)
  if (!isOutcome) return undefined
  if (activity.message === STOCK_OUTCOME) return stockOutcomeRow(activity)
  return activity.message === MCP_OUTCOME ? mcpOutcomeRow(activity) : undefined
}

/** A marker that has nothing to tell a person: its work is hidden. */
export const isRejectedNativeOutcome = (activity: LiveActivity): boolean =>
  isNativeOutcomeMarker(activity) && !nativeTerminalOutcomeRow(activity)
