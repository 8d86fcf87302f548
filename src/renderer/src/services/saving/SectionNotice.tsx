import { useEffect } from 'react'
import { useStore } from 'zustand'
import { SettingsNotice } from '@renderer/kit/settings/SettingsNotice'
import type { Notices } from './notices'

/** Where a section of the settings says how it went, as long as somebody looks at it. */
export function SectionNotice({ notices }: { notices: Notices }) {
  const { notice } = useStore(notices.store)
  useEffect(() => notices.attend(), [notices])
  return <SettingsNotice notice={notice} />
}
