import { AudioLines, type LucideIcon, Video } from 'lucide-react'
import type { ComponentType } from 'react'
import { MeetingSettingsPanel } from './meetings/MeetingSettingsPanel'
import { SpeechSettingsPanel } from './speech/SpeechSettingsPanel'

export interface SettingsSection {
  /** Its name in addresses: "/settings?section=speech". */
  id: string
  label: string
  caption: string
  icon: LucideIcon
  Panel: ComponentType
}

interface SectionGroup {
  label: string
  sections: readonly SettingsSection[]
}

const dictation: SettingsSection = {
  id: 'speech',
  label: 'Dictation',
  caption: 'Speech-to-text',
  icon: AudioLines,
  Panel: SpeechSettingsPanel,
}

const meetings: SettingsSection = {
  id: 'meetings',
  label: 'Meetings',
  caption: 'Capture & record',
  icon: Video,
  Panel: MeetingSettingsPanel,
}

export const SECTION_GROUPS: readonly SectionGroup[] = [
  { label: 'Chat', sections: [dictation, meetings] },
]

export const SECTIONS = SECTION_GROUPS.flatMap(({ sections }) => sections)

export const sectionAt = (search: string): SettingsSection => {
  const name = new URLSearchParams(search).get('section')
  return SECTIONS.find(({ id }) => id === name) ?? dictation
}
