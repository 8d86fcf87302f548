/*
 * Renders a checkbox for each connector on offer and reports the whole new list of ids on each
 * click. An id in `value` without a checkbox is passed on untouched.
 */
import type { AgentMcpConnectorChoice } from '@renderer/services/loomwell/agents/agentRecords'

interface ConnectorFieldsProps {
  connectors: readonly AgentMcpConnectorChoice[]
  /** Those that are no longer offered stay among them. */
  value: readonly string[]
  /**
   * A newly checked id goes to the end; unchecking takes out its id and keeps the order of the
   * others.
   */
  onChange(ids: readonly string[]): void
}

/** Which tool servers an agent may use. */
export const ConnectorFields = ({ connectors, value, onChange }: ConnectorFieldsProps) => (
  <fieldset className="connector-fields">
    <legend className="field-label">MCP allowlist</legend>
    {connectors.length === 0 && <p className="field-hint">No MCP connectors are available.</p>}
    {connectors.map(({ id, label, status }) => (
      <label key={id}>
        <input
          type="checkbox"
          checked={value.includes(id)}
          onChange={({ target }) =>
            onChange(target.checked ? [...value, id] : value.filter((other) => other !== id))
          }
        />
        {label}
        <small>{status}</small>
      </label>
    ))}
  </fieldset>
)
