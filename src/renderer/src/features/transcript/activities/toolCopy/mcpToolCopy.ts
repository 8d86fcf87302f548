/*
 * Words a call to a tool server as a prefix, the server's name, and a label, the tool's name.
 * Names that the activity carries are preferred; otherwise the wire name is split and its parts
 * made readable. The header joins both, and the prefix `MCP` stands for a server that has no name
 * to show, so the header leaves it out.
 */
import type { LiveActivity } from '../liveActivity'
import { humanizeMcpToolName, titleCaseMcpName } from './mcpToolName'
import { isNativeOutcomeMarker, nativeTerminalOutcomeRow } from './nativeOutcomes'
import type { ToolCallActivityCopy } from './toolActivityCopy'

/** Without an icon: whoever shows it has one for all tool servers. */
type McpCopy = Pick<ToolCallActivityCopy, 'label'> & { prefix: string }

const MCP = 'MCP'
const MCP_TOOL_FALLBACK_LABEL = 'tool call'
/** A tool's name on the wire: the server's identity, two underscores, the tool's own name. */
const SERVER_TOOL = /^mcp_(?!__)(.+?)__(.*)$/s
const WORKFLOW_SERVER = /^workflow_[0-9a-f]{32}$/i
const DIGEST = /_[0-9a-f]{8}$/i

export function parseMcpToolCall(toolName: string): McpCopy | undefined {
  const tool = toolName.trim()
  // The server part ends at the first double underscore: `mcp_github_1a2b3c4d__create_issue` gives
  // `github_1a2b3c4d` and `create_issue`. Without a match both stay empty, and the whole name
  // becomes the label.
  const [, server = '', action = ''] = SERVER_TOOL.exec(tool) ?? []
  if (WORKFLOW_SERVER.test(server)) {
    const label = DIGEST.test(action) ? 'Connected tool' : humanizeMcpToolName(action)
    return { prefix: MCP, label }
  }
  const name = titleCaseMcpName(server.replace(DIGEST, ''))
  if (name) return { prefix: name, label: humanizeMcpToolName(action) || MCP_TOOL_FALLBACK_LABEL }
  const label = humanizeMcpToolName(tool)
  return label ? { prefix: MCP, label } : undefined
}

export function mcpToolCallActivityCopy(activity: LiveActivity): McpCopy | undefined {
  if (activity.message.trim() !== MCP) return undefined
  const server = activity.mcpServer?.trim()
  const tool = activity.mcpTool?.trim()
  return server && tool
    ? { prefix: server, label: humanizeMcpToolName(tool) }
    : parseMcpToolCall(activity.tool ?? '')
}

export function mcpToolCallHeaderLabel(activity: LiveActivity): string | undefined {
  // Has to come first: a marker's message is not `MCP`, so the lookup below would find no copy for
  // it.
  if (isNativeOutcomeMarker(activity) || nativeTerminalOutcomeRow(activity)) return 'Working'
  const copy = mcpToolCallActivityCopy(activity)
  if (!copy) return undefined
  if (copy.prefix === MCP) return copy.label
  const saysMore = copy.label && copy.label !== MCP_TOOL_FALLBACK_LABEL
  return saysMore ? `${copy.prefix} · ${copy.label}` : copy.prefix
}
