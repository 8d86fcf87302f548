/*
 * Defines the settings sections, their grouping and how an address selects one. Each entry carries
 * its labels and icon along with a `load` function that fetches its panel. The groups are
 * flattened into one list, and `sectionAt` searches that list by the ID in the address.
 */
import {
  AudioLines,
  Info,
  MessageCircle,
  ShieldCheck,
  SlidersHorizontal,
  UserRound,
  Video,
} from 'lucide-react'
import { appsSection } from '@renderer/features/connections'
import type { SectionGroup, SettingsSection } from '@renderer/kit/settings/sections'

const account: SettingsSection = {
  id: 'account',
  label: 'Account',
  caption: 'Profile',
  icon: UserRound,
  // The import runs only when `load` is called, so listing the sections does not load their
  // panels.
  load: async () => (await import('./account/AccountPanel')).AccountPanel,
}

const chat: SettingsSection = {
  id: 'chat',
  label: 'Chat',
  caption: 'Display behavior',
  icon: MessageCircle,
  load: async () => (await import('./chat/ChatSettingsPanel')).ChatSettingsPanel,
}

const autoReview: SettingsSection = {
  id: 'auto-review-rules',
  label: 'Auto Review',
  caption: 'Personal and company rules',
  icon: ShieldCheck,
  keywords: 'rules',
  isOnlyFound: true,
  // Opens the user's own rules. The same module also exports a panel for company rules.
  load: async () => (await import('./rules/rulePanels')).MyRulesPanel,
}

const dictation: SettingsSection = {
  id: 'speech',
  label: 'Dictation',
  caption: 'Speech-to-text',
  icon: AudioLines,
  load: async () => (await import('./speech/SpeechSettingsPanel')).SpeechSettingsPanel,
}

const meetings: SettingsSection = {
  id: 'meetings',
  label: 'Meetings',
  caption: 'Capture & record',
  icon: Video,
  load: async () => (await import('./meetings/MeetingSettingsPanel')).MeetingSettingsPanel,
}

const general: SettingsSection = {
  id: 'general',
  label: 'General',
  caption: 'Appearance and startup',
  icon: SlidersHorizontal,
  keywords: 'appearance theme dark light text size startup',
  isOnlyFound: true,
  load: async () => (await import('./general/GeneralSettingsPanel')).GeneralSettingsPanel,
}

const disclaimer: SettingsSection = {
  id: 'disclaimer',
  label: 'Disclaimer',
  caption: 'LLM notice',
  icon: Info,
  load: async () => (await import('./general/DisclaimerPanel')).DisclaimerPanel,
}

/**
 * The order here carries over to `SETTINGS_SECTIONS`. A section left out of these groups cannot be
 * reached through `sectionAt` either.
 */
export const SECTION_GROUPS: readonly SectionGroup[] = [
  { label: 'Account', sections: [account, appsSection] },
  { label: 'Chat', sections: [chat, autoReview, dictation, meetings] },
  { label: 'Loomwell', sections: [general, disclaimer] },
]

export const SETTINGS_SECTIONS = SECTION_GROUPS.flatMap(({ sections }) => sections)

export const sectionAt = (search: string): SettingsSection => {
  const query = new URLSearchParams(search)
  // Google's page comes back to an address that names no section.
  const name = query.has('google') ? appsSection.id : query.get('section')
  // A missing or unknown name falls back to the account: '?section=chat' gives Chat and
  // '?section=other' gives Account. With '?google=1&section=chat' the apps section wins, as
  // `google` is looked at first.
  return SETTINGS_SECTIONS.find(({ id }) => id === name) ?? account
}
