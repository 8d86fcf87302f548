import type { SetStateAction } from 'react'
import { ChatComposer } from '@renderer/features/chat'
import { useSettingsNavigation } from '@renderer/services/workspace/useSettingsNavigation'

interface PreviewComposerProps {
  chatKey: string
  draft: string
  onDraftChange(change: SetStateAction<string>): void
  /** Returns whether the reply was taken. */
  onSend(text: string): Promise<boolean>
  isBusy: boolean
  /** Why the last reply was not taken. */
  failure?: string | null
}

/** Where a person replies to what a notification has led to. */
export function PreviewComposer(props: PreviewComposerProps) {
  const { chatKey, draft, onDraftChange, onSend, isBusy, failure } = props
  const { openSettings } = useSettingsNavigation()
  return (
    <>
      {failure && (
        <p className="inbox-preview-failure" role="alert">
          {failure}
        </p>
      )}
      <div className="inbox-preview-composer">
        <ChatComposer
          chatKey={chatKey}
          draft={draft}
          onDraftChange={(_key, change) => onDraftChange(change)}
          submitChat={({ prompt }) => onSend(prompt)}
          sendDisabled={isBusy}
          onOpenDictationSettings={() => openSettings('speech')}
        />
      </div>
    </>
  )
}
