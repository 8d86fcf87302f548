import { createStore } from 'zustand/vanilla'
import { localValues } from '@renderer/kit/lib/storedValues'

const VISIBLE_KEY = 'loomwell.thinkingVisible'

/** Whether people see what the agent thinks before it answers, in every chat and in windows to come. */
export const thinkingVisibility = createStore<boolean>()(
  () => (localValues.readText(VISIBLE_KEY) ?? 'true') === 'true',
)

export function toggleThinking(): void {
  const isVisible = !thinkingVisibility.getState()
  thinkingVisibility.setState(isVisible, true)
  localValues.writeJson(VISIBLE_KEY, isVisible)
}
