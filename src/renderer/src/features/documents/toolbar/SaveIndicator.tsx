import { useStore } from 'zustand'
import { classNames } from '@renderer/kit/controls/classNames'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import { useClock } from '@renderer/kit/controls/useClock'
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
  const now = Math.max(useClock(savedAt !== null, REFRESH_MS), savedAt ?? 0)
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
