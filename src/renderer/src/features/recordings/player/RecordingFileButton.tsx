/*
 * Shows a button that reveals a recording's file, and hides it while no file is found. It looks on
 * mounting, on window focus, when recordings change and every three seconds, since a file can
 * vanish without any event. The answer to a click updates the same state.
 */
import type { LoomwellBridge } from '@shared/bridge'
import { latest } from '@shared/async/latest'
import { every } from '@shared/time/clock'
import { FolderOpen } from 'lucide-react'
import { useEffect, useState } from 'react'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { isMac } from '@renderer/kit/lib/isMac'
import { usePlatform } from '@renderer/services/session/platform'

const CHECK_MS = 3000

interface RecordingFileButtonProps {
  meetings: Pick<LoomwellBridge['meetings'], 'hasFile' | 'revealFile' | 'onRecordingsChanged'>
  recordingId: string
}

/** Shows the sound where the system keeps it, as long as it is there. */
export function RecordingFileButton({ meetings, recordingId }: RecordingFileButtonProps) {
  const { clock } = usePlatform()
  const [isThere, setIsThere] = useState(false)

  useEffect(() => {
    const attempt = latest()
    async function check() {
      const signal = attempt()
      // A check that fails counts as no file.
      const found = await meetings.hasFile(recordingId).catch(() => false)
      // Checks can overlap and answer out of order, or after unmounting; an answer whose signal
      // was aborted must not overwrite the state.
      if (!signal.aborted) setIsThere(found)
    }
    const listen = () => void check()
    listen()
    window.addEventListener('focus', listen)
    const endings = [meetings.onRecordingsChanged(listen), every(clock, CHECK_MS, listen)]
    return () => {
      window.removeEventListener('focus', listen)
      for (const end of endings) end()
      attempt.abort()
    }
  }, [meetings, recordingId, clock])

  // Nothing is shown before the first check has found the file either.
  if (!isThere) return null
  const label = isMac() ? 'Show in Finder' : 'Show in file explorer'
  return (
    <IconButton
      variant="borderless"
      size="sm"
      aria-label={label}
      title={label}
      onClick={() =>
        void meetings.revealFile(recordingId).then(setIsThere, () => setIsThere(false))
      }
    >
      <FolderOpen />
    </IconButton>
  )
}
