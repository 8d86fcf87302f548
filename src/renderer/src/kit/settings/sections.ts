import type { LucideIcon } from 'lucide-react'
import type { ComponentType } from 'react'

/** A section of the settings, as its sidebar and its page know it. */
export interface SettingsSection {
  /** Its name in addresses: "/settings?section=speech". */
  id: string
  label: string
  caption: string
  icon: LucideIcon
  /** Further words by which a search finds it. */
  keywords?: string
  /** A search offers it only once it is looked for. */
  isOnlyFound?: boolean
  /** Loads its panel, which costs nothing until somebody opens it. */
  load(): Promise<ComponentType>
}

export interface SectionGroup<Section extends SettingsSection = SettingsSection> {
  label: string
  sections: readonly Section[]
}
