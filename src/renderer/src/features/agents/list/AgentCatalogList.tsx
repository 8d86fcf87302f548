/*
 * Renders the agents as cards in the order given, each with a switch or, when archived, the word
 * Archived in its place. It keeps no state: the selection, the pending changes and both callbacks
 * come from the caller, and a click only hands the agent back.
 */
import { counted } from '@shared/text/counted'
import { ListItemCard } from '@renderer/kit/controls/ListItemCard'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import type { AgentCatalogItem } from '@renderer/services/loomwell/agents/agentRecords'
import { agentSelector } from '../catalogue/agentRecord'
import './AgentCatalogList.css'

interface AgentCatalogListProps {
  agents: readonly AgentCatalogItem[]
  /** The one that is open beside the list. */
  selected: string | null
  /** Those that are being switched or deleted. */
  changing: ReadonlySet<string>
  onSelect(agent: AgentCatalogItem): void
  /**
   * Gets the agent as it was before the switch; the caller derives the wanted state from its
   * enabled flag.
   */
  onToggle(agent: AgentCatalogItem): void
}

/** All agents, each with its switch. */
export function AgentCatalogList({
  agents,
  selected,
  changing,
  onSelect,
  onToggle,
}: AgentCatalogListProps) {
  const count = counted(agents.length, 'catalog agent')
  return (
    <section className="agent-catalog" aria-label="All Agents">
      <p className="visually-hidden">{count}</p>
      {agents.length === 0 && <p className="agent-catalog-empty">No agents are available.</p>}
      {agents.map((agent) => {
        const { archived, enabled, name, description } = agent
        // Besides being the key, this is looked up in selected and changing, so the caller has to
        // fill both with results of agentSelector.
        const selector = agentSelector(agent)
        // Used for the label of the switch. A missing flag reads as disabled, in line with
        // checked, which is on only for exactly true.
        const state = enabled ? 'enabled' : 'disabled'
        return (
          <ListItemCard
            key={selector}
            selected={selector === selected}
            onSelect={() => onSelect(agent)}
            action={
              archived ? (
                <span>Archived</span>
              ) : (
                <SlideToggle
                  className="slide-toggle--ink"
                  label={`${name || 'Agent'}: ${state}`}
                  checked={enabled === true}
                  waiting={changing.has(selector)}
                  onChange={() => onToggle(agent)}
                />
              )
            }
          >
            <b>{name || 'Unnamed agent'}</b>
            <span>{description || 'No description'}</span>
          </ListItemCard>
        )
      })}
    </section>
  )
}
