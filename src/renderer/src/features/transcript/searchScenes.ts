import type { ChatConversation } from '@renderer/services/loomwell/chatConversation'
import type { ActivityIconKey } from './activities/toolCopy/toolActivityCopy'
import type { SearchScene } from './chatMessage'

/** One line of the card that stands in for an answer while its turn has not started. */
export interface PlaceholderSearchRow {
  label: string
  iconKey: ActivityIconKey
}

interface SearchCard {
  title: string
  rows: readonly PlaceholderSearchRow[]
}

// Companies that exist nowhere but on these cards.
const FREIGHT = 'Kestrel Haulage'
const HEALTH = 'Lindenmoor Health'
const HEALTH_SHORT = 'Lindenmoor'
const AI = 'Quillfern AI'
const PAYMENTS = 'Tallyvane Pay'
const INVESTOR = 'Aldergate & Finch'

const CARDS: Readonly<Record<SearchScene, SearchCard>> = {
  portfolio: {
    title: 'Searching your company',
    rows: [
      { label: 'Portfolio / quarterly reviews', iconKey: 'loomwell' },
      { label: `${FREIGHT} / board packs`, iconKey: 'slack' },
      { label: `${HEALTH} / sales pipeline`, iconKey: 'google' },
      { label: `${AI} / finance memos`, iconKey: 'notion' },
      { label: `${PAYMENTS} / hiring plans`, iconKey: 'microsoft' },
    ],
  },
  'portfolio-meeting': {
    title: 'Searching portfolio docs and meeting notes',
    rows: [
      { label: 'Reading portfolio quarterly review', iconKey: 'loomwell' },
      { label: 'Checking last portfolio ops meeting', iconKey: 'slack' },
      { label: 'Pulling open action items', iconKey: 'outlook' },
      { label: `Reviewing ${HEALTH_SHORT} procurement notes`, iconKey: 'notion' },
      { label: `Checking ${AI} finance memo`, iconKey: 'google' },
    ],
  },
  'investor-meeting': {
    title: 'Searching calendar, CRM, and notes',
    rows: [
      { label: `Checking Calendar for ${INVESTOR}`, iconKey: 'google' },
      { label: 'Searching CRM relationship history', iconKey: 'microsoft' },
      { label: 'Reading last meeting notes', iconKey: 'notion' },
      { label: 'Reviewing data room requests', iconKey: 'loomwell' },
      { label: 'Pulling follow-up commitments', iconKey: 'outlook' },
    ],
  },
}

export const titleForScene = (scene: SearchScene): string => CARDS[scene].title

export const rowsForScene = (scene: SearchScene): readonly PlaceholderSearchRow[] =>
  CARDS[scene].rows

export function sceneForPrompt(prompt: string): SearchScene {
  if (/capital/i.test(prompt)) return 'investor-meeting'
  return /meeting|note|ops/i.test(prompt) ? 'portfolio-meeting' : 'portfolio'
}

export function sceneForConversation({
  messages,
  title,
}: Pick<ChatConversation, 'messages' | 'title'>): SearchScene {
  const question = messages.find(({ role }) => role === 'user')
  return sceneForPrompt(question ? question.content : title)
}
