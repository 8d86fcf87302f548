import { LayoutDashboard } from 'lucide-react'
import { sidebarApplicationIcons } from './sidebarApplicationIcons'

/** Draws the icon that a pinned application was given; a dashboard for one that is not known here. */
export function SidebarApplicationIcon({ icon }: { icon: string }) {
  const choice = sidebarApplicationIcons.find(({ id }) => id === icon)
  const Icon = choice?.icon ?? LayoutDashboard
  return <Icon />
}
