import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { classNames } from '@renderer/kit/controls/classNames'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import type { SaveSession } from '../saving/saveSessionTypes'
import { savedTimeText } from './savedTimeText'

const REFRESH_MS = 30_000

interface SaveIndicatorProps {
  session: SaveSession
  /** Images that belong to the text are on their way. */
  isUploading: boolean
}

/** A right that was taken away is no failure of the program. */
const wordSaveError = (text: string) =>
  text.includes('insufficient_document_permission') ? 'Read-only — changes are not saved.' : text

/** What has become of the newest text. */
export function SaveIndicator({ session, isUploading }: SaveIndicatorProps) {
  const { isDirty, savedAt, ...state } = useStore(session.store)
  const saveError = wordSaveError(state.saveError)
  const isSaving = state.isSaving || isUploading
  const now = useNow(savedAt)
  const status = isSaving ? 'Saving…' : saveError || (isDirty ? 'Unsaved changes' : '')
  const text = status || (savedAt === null ? '' : `Saved ${savedTimeText(savedAt, now)}`)
  const hasFailed = !isSaving && saveError !== ''
  return (
    <Tooltip text={hasFailed ? text : undefined}>
      <span
        className={classNames(
          'markdown-doc-toolbar-status',
          hasFailed && 'markdown-doc-toolbar-status--error',
        )}
        role={hasFailed ? 'alert' : undefined}
      >
        {text}
      </span>
    </Tooltip>
  )
}

/** The time, read again when something was saved and every half minute after that. */
function useNow(savedAt: number | null): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (savedAt === null) return
    const timer = setInterval(() => setNow(Date.now()), REFRESH_MS)
    return () => clearInterval(timer)
  }, [savedAt])
  return Math.max(now, savedAt ?? 0)
}
