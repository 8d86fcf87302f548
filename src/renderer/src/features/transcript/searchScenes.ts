/*
 * Picks a search scene from the words of a prompt and gives the heading for it. A conversation is
 * judged by its first user message, or by its title when it has none.
 */
import type { ChatConversation } from '@renderer/services/loomwell/chatConversation'
import type { SearchScene } from './chatMessage'

const TITLES: Readonly<Record<SearchScene, string>> = {
  portfolio: 'Searching your company',
  'portfolio-meeting': 'Searching portfolio docs and meeting notes',
  'investor-meeting': 'Searching calendar, CRM, and notes',
}

/** The heading of the card that stands in for an answer while its turn has not started. */
export const titleForScene = (scene: SearchScene): string => TITLES[scene]

export function sceneForPrompt(prompt: string): SearchScene {
  // Tested first, so "capital meeting" gives "investor-meeting".
  if (/capital/i.test(prompt)) return 'investor-meeting'
  // Matches parts of words too: "laptops" contains "ops".
  return /meeting|note|ops/i.test(prompt) ? 'portfolio-meeting' : 'portfolio'
}

export function sceneForConversation({
  messages,
  title,
}: Pick<ChatConversation, 'messages' | 'title'>): SearchScene {
  const question = messages.find(({ role }) => role === 'user')
  return sceneForPrompt(question ? question.content : title)
}
