import type { LucideIcon } from 'lucide-react'
import type { ComponentType } from 'react'

/** A page that loads when somebody opens it. */
export interface RoutedPage {
  /** "inbox" for a page at "/inbox". The rail remembers it by this name. */
  path: string
  load(): Promise<ComponentType>
}

/** What routes, rail, command palette and frame know of a page: the record in its feature's `feature.ts`. */
export interface WorkspacePage extends RoutedPage {
  /** Further addresses of the same page, with their parameters: "workflows/:workflowId". */
  deeperPaths?: readonly string[]
  label: string
  icon: LucideIcon
  /** Whether it stands on the rail always, unless it is unpinned, or once it is pinned; absent: never. */
  rail?: 'always' | 'at-first' | 'when-pinned'
  /**
   * How the command palette lists it, with further words by which people find it; absent: not at all. One
   * that is only found is not offered before somebody types.
   */
  command?: { label?: string; keywords?: string; isOnlyFound?: boolean }
  /** What screen readers call the page. Without it the page belongs to the chats, beside their list. */
  panel?: string
  /** A document may be open beside it, as beside the chats. */
  hasReader?: boolean
  /** What the person or the deployment has to have for it. */
  needs?: 'calendar' | 'workflows'
}
