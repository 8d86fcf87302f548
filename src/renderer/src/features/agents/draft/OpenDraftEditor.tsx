import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useMemo } from 'react'
import { useStore } from 'zustand'
import { PanelHeader } from '@renderer/kit/controls/PanelHeader'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'
import { isComposing } from '@renderer/kit/lib/isComposing'
import { useStarted } from '@renderer/kit/lib/useStarted'
import type { Connection } from '@renderer/services/session/connection'
import type { AgentCatalogue } from '../catalogue/createAgentCatalogue'
import { AgentDraftEditor } from './AgentDraftEditor'
import { findNextDraft } from './AgentDraftPanel'
import type { NameOf } from './changes'
import { createDraftEditor } from './createDraftEditor'

interface OpenDraftEditorProps {
  connection: Connection
  catalogue: AgentCatalogue
  selector: string
  /** Keep the function: another one makes another form. */
  builderChatId(): string | null
  connectorName: NameOf
  onClose(): void
  /** Stands above the buttons: what became of the last change. */
  children: ReactNode
}

/** The draft of one agent, in the place of the list of drafts, so that the Builder stays in view beside it. */
export function OpenDraftEditor({
  connection,
  catalogue,
  selector,
  builderChatId,
  connectorName,
  onClose,
  children,
}: OpenDraftEditorProps) {
  const editor = useStarted(
    useMemo(
      () => createDraftEditor({ connection, catalogue, selector, builderChatId }),
      [connection, catalogue, selector, builderChatId],
    ),
  )
  const name = useStore(editor.store, ({ form, agent }) => form?.name ?? agent?.name)
  const isOver = useStore(editor.store, (state) => state.isOver)
  const close = useEffectEvent(onClose)
  useEffect(() => {
    if (isOver) close()
  }, [isOver])
  // The button that opened it may have stood where it is now.
  useFocusReturn(findNextDraft)

  function closeByKey(event: KeyboardEvent) {
    if (event.key !== 'Escape' || event.defaultPrevented || isComposing(event)) return
    event.preventDefault()
    onClose()
  }
  return (
    <section
      className="agent-editor"
      role="dialog"
      aria-label={`Edit ${name || 'Agent'} draft`}
      onKeyDown={closeByKey}
    >
      <PanelHeader
        title={`Edit ${name || 'Unnamed agent'} draft`}
        subtitle="Update saves and commits changes."
        close={{ label: 'Close Agent draft editor', tooltip: 'Close', onClick: onClose }}
      />
      <AgentDraftEditor {...{ editor, catalogue, connectorName }}>{children}</AgentDraftEditor>
    </section>
  )
}
