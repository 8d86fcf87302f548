/*
 * Renders two independent parts after the messages: suggested actions, which are submitted as
 * ordinary chat text, and a status rule fed by the separate compaction store. Either can be
 * missing; while compaction runs, its label wins over the one for nothing to compact.
 */
import { useStore } from 'zustand'
import { SystemRule } from '@renderer/features/transcript'
import { focusComposer } from '../composer/composerField'
import { QuickActions } from '../outputs/QuickActions'
import { useChats } from '../useChats'
import { useQuickActions } from '../useQuickActions'

/** What stands below the newest answer: what to ask next, and whether the conversation is being shortened. */
export function TranscriptEnd() {
  const chat = useChats()
  const actions = useQuickActions()
  const { isCompacting, isUnchanged } = useStore(chat.compaction)
  return (
    <>
      {actions.length > 0 && (
        <div className="message">
          <QuickActions
            key={actions.join('\n')}
            actions={actions}
            onSubmit={(text) => {
              // Focus moves before the submit, while the clicked button is still there.
              focusComposer()
              return chat.submitChat({ text })
            }}
          />
        </div>
      )}
      {(isCompacting || isUnchanged) && (
        <div className="message message--system" role="status">
          <SystemRule
            label={isCompacting ? 'Compacting conversation' : 'Nothing to compact'}
            pulse={isCompacting}
          />
        </div>
      )}
    </>
  )
}
