/*
 * Draws the suggested commands as a listbox and hands the name of a clicked one to its parent; it
 * keeps no state of its own.
 */
import type { ChatCommand } from './chatCommands'

interface CommandSuggestionsProps {
  id: string
  suggestions: readonly ChatCommand[]
  /**
   * Compared by identity, so it has to be the very object that stands in `suggestions`; a copy
   * with the same name selects nothing.
   */
  active?: ChatCommand
  thinkingVisible: boolean
  onComplete: (name: string) => void
}

/**
 * Drops the slash: '/compact' in the list 'c1' becomes 'c1-compact'.
 */
export const suggestionId = (listId: string, { name }: ChatCommand): string =>
  `${listId}-${name.slice(1)}`

/** The field keeps the focus while somebody chooses here. */
export const CommandSuggestions = ({
  id,
  suggestions,
  active,
  thinkingVisible,
  onComplete,
}: CommandSuggestionsProps) => (
  <ul id={id} role="listbox" aria-label="Command suggestions" className="command-suggestions">
    {suggestions.map((command) => (
      <li
        key={command.name}
        id={suggestionId(id, command)}
        role="option"
        aria-selected={command === active}
        onPointerDown={(event) => event.preventDefault()}
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => onComplete(command.name)}
      >
        <code>{command.name}</code>
        <span>{command.describe({ thinkingVisible })}</span>
      </li>
    ))}
  </ul>
)
