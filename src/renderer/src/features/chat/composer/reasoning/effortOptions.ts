/*
 * Supplies a fixed list of reasoning efforts, keeping the value apart from the words that people
 * read: `xhigh`, for example, is shown as "Max".
 */
import type { ReasoningEffort } from '@renderer/services/chatStream'

interface EffortOption {
  value: ReasoningEffort
  label: string
  help: string
}

/** From the least to the most. */
export const EFFORT_OPTIONS: readonly EffortOption[] = [
  { value: 'none', label: 'None', help: 'Do not request extra reasoning' },
  { value: 'low', label: 'Low', help: 'Use a little reasoning' },
  { value: 'medium', label: 'Medium', help: 'Balance speed and reasoning' },
  { value: 'high', label: 'High', help: 'Use more reasoning for complex tasks' },
  { value: 'xhigh', label: 'Max', help: 'Use the most available reasoning' },
]
