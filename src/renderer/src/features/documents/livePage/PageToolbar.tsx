import { LayoutDashboard, RefreshCw } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import { toast } from '@renderer/kit/toasts/toastStore'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import { failureMessage } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { PinApplicationIconPicker } from '../pins/PinApplicationIconPicker'
import { pinnedApplicationsOf } from '../pins/usePinnedApplications'
import { DocumentToolbar } from '../toolbar/DocumentToolbar'

interface PageToolbarProps {
  connection: Connection
  document: LoomwellDocument
  host?: HTMLElement | null
  /** It is on the rail, and its host lets people change its icon. */
  isPinned?: boolean
  /** What has become of the newest changes; what has just happened takes its place for a moment. */
  status: ReactNode
  children?: ReactNode
}

const [AGENT_HINT_MS, PIN_HINT_MS] = [5000, 2500]

/** The tools of an HTML document. */
export function PageToolbar({
  connection,
  document,
  host,
  isPinned = false,
  status,
  children,
}: PageToolbarProps) {
  const { hint, showHint, hideHint } = useHint(connection)
  const [isPicking, setIsPicking] = useState(false)
  const { path } = document
  useEffect(
    () =>
      connection.events.onKnowledgeEvent((event) => {
        if (event.path !== path || event.payload.source !== 'agent') return
        showHint(
          <>
            <RefreshCw />
            Updated by agent
          </>,
          AGENT_HINT_MS,
        )
      }),
    [connection, path, showHint],
  )

  async function pin(icon: string) {
    setIsPicking(false)
    showHint('Added to sidebar', PIN_HINT_MS)
    const title = document.title ?? ''
    try {
      await pinnedApplicationsOf(connection).pinApplication({ path, title, icon })
    } catch (failure) {
      hideHint()
      toast.error(failureMessage(failure, 'The page could not be added to the sidebar.'))
    }
  }

  return (
    <DocumentToolbar host={host}>
      {hint ? (
        <Tooltip>
          <span className="markdown-doc-toolbar-status" role="status">
            {hint}
          </span>
        </Tooltip>
      ) : (
        status
      )}
      {children}
      {!isPinned && (
        <Tooltip text="Pin Application">
          <IconButton
            variant="borderless"
            size="sm"
            aria-label="Pin Application"
            onClick={() => setIsPicking(true)}
          >
            <LayoutDashboard />
          </IconButton>
        </Tooltip>
      )}
      {isPicking && (
        <PinApplicationIconPicker
          onPick={(icon) => void pin(icon)}
          onClose={() => setIsPicking(false)}
        />
      )}
    </DocumentToolbar>
  )
}

/** Something that is worth a word only while it is new. */
function useHint({ clock }: Connection) {
  const [hint, setHint] = useState<ReactNode>(null)
  const cancel = useRef(() => {})
  useEffect(() => () => cancel.current(), [])
  const [{ showHint, hideHint }] = useState(() => {
    function hideHint() {
      cancel.current()
      setHint(null)
    }
    function showHint(text: ReactNode, ms: number) {
      hideHint()
      setHint(text)
      cancel.current = clock.after(ms, hideHint)
    }
    return { showHint, hideHint }
  })
  return { hint, showHint, hideHint }
}
