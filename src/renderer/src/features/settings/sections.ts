import { AudioLines, Video } from 'lucide-react'
import type { SectionGroup, SettingsSection } from '@renderer/kit/settings/sections'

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

export const SECTION_GROUPS: readonly SectionGroup[] = [
  { label: 'Chat', sections: [dictation, meetings] },
]

const SECTIONS = SECTION_GROUPS.flatMap(({ sections }) => sections)

export const sectionAt = (search: string): SettingsSection => {
  const name = new URLSearchParams(search).get('section')
  return SECTIONS.find(({ id }) => id === name) ?? dictation
}
