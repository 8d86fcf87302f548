/*
 * Turns the draft of a chat into command suggestions and a parsed command, and runs such a
 * command. Arrow keys only move a highlight, Enter writes the highlighted name into the draft, and
 * `run` takes the parsed command from there. Highlight and failure carry the `chatKey` they arose
 * in, so neither shows up in another chat.
 */
import { type KeyboardEvent, useRef, useState } from 'react'
import {
  describeChatCommandError,
  matchChatCommandSuggestions,
  parseChatCommand,
  type ParsedChatCommand,
} from './chatCommands'
import type { ChatComposerProps } from './composerTypes'

/** Commands typed in place of a message. Without `commands` every text is a message. */
export function useChatCommands({
  chatKey,
  draft,
  commands,
  onDraftChange,
}: Pick<ChatComposerProps, 'chatKey' | 'draft' | 'commands' | 'onDraftChange'>) {
  // The ref blocks a second run at once, even before React renders again; `runs` holds the same
  // fact for display.
  const isRunning = useRef(false)
  const [runs, setRuns] = useState(false)
  const [highlighted, setHighlighted] = useState<{ chatKey: string; name?: string } | null>(null)
  const [failure, setFailure] = useState<{ chatKey: string; text: string } | null>(null)
  const isOffered = { '/thinking': commands?.onToggleThinking, '/compact': commands?.onCompact }
  // A command without a handler is not suggested, though it can still be typed by hand.
  const suggestions = matchChatCommandSuggestions(draft).filter(({ name }) => isOffered[name])
  const highlightedName = highlighted?.chatKey === chatKey ? highlighted.name : undefined
  // -1 while nothing is highlighted, or when the highlighted name no longer matches the draft.
  const marked = suggestions.findIndex(({ name }) => name === highlightedName)

  function complete(name: string) {
    onDraftChange(chatKey, name)
    setHighlighted(null)
  }

  async function compact(instructions: string | null) {
    // Thrown rather than ignored, so that `run` catches it and shows it as the failure of the
    // command.
    if (!commands?.onCompact) throw new Error('Compaction is not available here.')
    await commands.onCompact(instructions)
  }

  function toggleThinking() {
    if (!commands?.onToggleThinking)
      throw new Error('Thinking visibility can only be toggled in the main chat.')
    commands.onToggleThinking()
  }

  async function run({ name, argText }: ParsedChatCommand) {
    if (isRunning.current) return
    isRunning.current = true
    setRuns(true)
    setFailure(null)
    try {
      await (name === '/compact' ? compact(argText || null) : toggleThinking())
      // What was typed meanwhile stays.
      onDraftChange(chatKey, (now) => (now === draft ? '' : now))
    } catch (reason) {
      setFailure({ chatKey, text: describeChatCommandError(reason, argText) })
    } finally {
      isRunning.current = false
      setRuns(false)
    }
  }

  /** Returns whether the key was for the suggestions. */
  function handleKey(event: KeyboardEvent): boolean {
    const count = suggestions.length
    const chosen = suggestions[marked]
    // Both directions wrap around. With two suggestions and nothing marked (-1), down gives 0 and
    // up gives 1; from 1, down leads back to 0.
    const next = { ArrowDown: (marked + 1) % count, ArrowUp: (marked <= 0 ? count : marked) - 1 }[
      event.key
    ]
    // Must come before `next` is used, since the remainder by zero above is NaN.
    if (count === 0) return false
    if (next !== undefined) setHighlighted({ chatKey, name: suggestions[next]?.name })
    else if (event.key === 'Escape' && chosen) setHighlighted(null)
    else if (event.key === 'Enter' && !event.shiftKey && chosen && chosen.name !== draft.trim())
      complete(chosen.name)
    else return false
    event.preventDefault()
    return true
  }

  return {
    command: commands ? parseChatCommand(draft) : null,
    isRunning: runs,
    error: failure?.chatKey === chatKey ? failure.text : null,
    clearError: () => setFailure(null),
    suggestions,
    /** The one that the arrow keys reached, else the one that is typed in full. */
    active: suggestions[marked] ?? suggestions.find(({ name }) => name === draft.trim()),
    complete,
    handleKey,
    run,
  }
}
