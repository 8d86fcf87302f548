import { useStore } from 'zustand'
import { activeChatTitle, useChats } from '@renderer/features/chat'
import { chatPage } from '@renderer/features/chat/feature'
import type { PinnedApplication } from '@renderer/features/documents'
import { SpokenChange } from '@renderer/kit/controls/SpokenLine'
import { useSettingsNavigation } from '@renderer/services/workspace/useSettingsNavigation'
import { pageAt } from '../pages'

interface WindowTitleProps {
  path: string
  application: PinnedApplication | undefined
}

/** Desktops, the tabs of a browser and its history name the window by what is on screen. */
export function WindowTitle({ path, application }: WindowTitleProps) {
  const { isSettingsRoute, isAdminSettingsRoute } = useSettingsNavigation()
  const chatTitle = useStore(useChats().store, activeChatTitle)
  const shown = pageAt(path)
  const page =
    (isSettingsRoute && 'Settings') ||
    (isAdminSettingsRoute && 'Admin') ||
    (application?.title ?? (shown === chatPage ? '' : shown.label))
  const title = page || chatTitle
  return (
    <>
      <title>{title ? `${title} – Loomwell` : 'Loomwell'}</title>
      {/* The page before takes the focus along, and some screen readers then say nothing. */}
      <SpokenChange text={page} />
    </>
  )
}
