import { Save } from 'lucide-react'
import { useStore } from 'zustand'
import { PanelTool } from '@renderer/kit/controls/PanelTool'
import type { SaveSession } from '../saving/saveSessionTypes'

interface SaveButtonProps {
  session: SaveSession
  /** Why there is never anything to save. */
  refusal?: string
}

/** Stores at once what waits. */
export function SaveButton({ session, refusal }: SaveButtonProps) {
  const { isDirty, isSaving } = useStore(session.store)
  return (
    <PanelTool
      label="Save now"
      disabled={!isDirty && !isSaving && (refusal ?? 'Everything is saved.')}
      waiting={isSaving}
      onClick={() => void session.save()}
    >
      <Save />
    </PanelTool>
  )
}
