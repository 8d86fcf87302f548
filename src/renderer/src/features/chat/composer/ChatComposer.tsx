/*
 * Shows the field for a message with its files, commands, options and buttons, and hands a
 * finished message to `submitChat`. Hooks own the files, the commands and the focus, while the
 * draft comes in as a prop and each change goes back out with the key of its chat. Enter and the
 * send buttons both end in `send`, which checks first whether something is missing or still under
 * way. It does not empty the draft after sending; that is left to the owner.
 */
import { type KeyboardEvent, useContext, useId, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { ChatAttachmentList } from '@renderer/features/transcript'
import { ComposerAlert, ComposerBox } from '@renderer/kit/controls/ComposerBox'
import { isComposing } from '@renderer/kit/lib/isComposing'
import { isSendKey } from '@renderer/kit/lib/isSendKey'
import { usesTouch } from '@renderer/kit/lib/usesTouch'
import { usePlatform } from '@renderer/services/session/platform'
import { ChatWindowContext } from '@renderer/services/session/windowBootstrap'
import { dictationOf } from '@renderer/services/speech/dictation'
import './ChatComposer.css'
import { CommandSuggestions, suggestionId } from './CommandSuggestions'
import type { ChatComposerProps } from './composerTypes'
import { ApproveModePicker } from './controls/ApproveModePicker'
import { ComposerOptions } from './controls/ComposerOptions'
import { MicrophoneButton } from './controls/MicrophoneButton'
import { LocalFolderChip } from './localFolder/LocalFolderChip'
import { attachmentObstacle, composedMessage } from './message'
import { QueuedMessages } from './QueuedMessages'
import { ThinkingEffortSlider } from './reasoning/ThinkingEffortSlider'
import { SendButtons, steerKeys } from './SendButtons'
import { useChatCommands } from './useChatCommands'
import { useComposerFiles } from './useComposerFiles'
import { useComposerFocus } from './useComposerFocus'
import { useNotice } from './useNotice'

/** Writes a message, and holds everything that goes with it. Its draft belongs to whoever shows it. */
export function ChatComposer(props: ChatComposerProps) {
  const { chatKey, draft, onDraftChange, submitChat, sendDisabled = false, previewPrompt } = props
  const { turn, approval, reasoning, globalSearch } = props
  const {
    label = 'Ask Loomwell',
    placeholder = 'Ask Loomwell to search or summarize a document...',
  } = props
  const { bridge } = usePlatform()
  // Where the context holds a chat window, no folder is offered, whatever the owner passes.
  const localFolder = useContext(ChatWindowContext) ? undefined : props.localFolder
  const listId = useId()
  const { field, focusField, andFocusField } = useComposerFocus(chatKey)
  // A ref and not state, because a second Enter may come before the next render and must already
  // see it.
  const isSending = useRef(false)
  /** The chat whose approve mode is being changed. */
  const [changing, setChanging] = useState<string | null>(null)
  const [notice, showNotice] = useNotice()
  const files = useComposerFiles(props)
  const commands = useChatCommands(props)

  const isBusy = turn?.status === 'streaming'
  /** Nothing waits here for the end of the turn. */
  const isSteering = isBusy && !turn.queue
  const hasDraft = draft.trim() !== ''
  // A text says what is missing; a falsy value means that nothing is. Files alone do not make a
  // message, so an empty draft is stopped even with files attached. A command ignores the state of
  // the files.
  const obstacle = hasDraft
    ? !commands.command && attachmentObstacle(files.list)
    : 'Write a message first.'
  // A change of the approve mode holds back only the chat it belongs to. A command waits for the
  // one that is running, but not for the turn. A message waits for the turn only if it would steer
  // and the turn cannot be steered yet; with a queue it can be sent at once.
  const isWaiting =
    sendDisabled ||
    changing === chatKey ||
    localFolder?.pending === true ||
    (commands.command ? commands.isRunning : isSteering && !turn.canSteer)

  // The steps have an order: the checks come first, so a refused attempt changes nothing, and a
  // command leaves before the lock is set, since it has its own `isRunning`. The lock is released
  // even when `submitChat` fails, or the chat could not send again.
  async function send(steer: boolean) {
    if (obstacle || isWaiting || isSending.current) return
    focusField()
    if (commands.command) return commands.run(commands.command)
    isSending.current = true
    try {
      // Without a queue, a message during a turn steers even on a plain Enter. What the owner does
      // not offer gets a default: "auto_review", "low" and no company-wide search, which also
      // stays off while it is locked.
      await submitChat({
        ...composedMessage(draft, files.list),
        steer: steer || isSteering,
        approveMode: approval?.mode ?? 'auto_review',
        reasoningEffort: reasoning?.effort ?? 'low',
        companyWideSearch: globalSearch?.isOn === true && !globalSearch.isLocked,
      })
    } finally {
      isSending.current = false
    }
  }

  function onKeyDown(event: KeyboardEvent) {
    if (previewPrompt) {
      // The pointer may rest on a prompt. The draft is back before the browser adds the character.
      flushSync(() => props.onPreviewEnd?.())
      // The preview hides the draft, so this Enter only ends the preview. It must not send a text
      // that the person does not see.
      if (event.key === 'Enter') return event.preventDefault()
    }
    // The input method comes first, so that the Enter which confirms a word neither picks a
    // suggestion nor sends. Then the commands may use the key, and what they leave can send.
    if (isComposing(event) || commands.handleKey(event)) return
    if (!isSendKey(event)) return
    event.preventDefault()
    // Cmd+Enter and Ctrl+Enter steer; Ctrl+Alt+Enter gives false here and sends as a plain Enter
    // does.
    void send(event.metaKey || (event.ctrlKey && !event.altKey))
  }

  const alerts = [commands.error, notice].filter((text) => text !== null)

  // The options and the mode picker have the chat in their keys, so React mounts them anew for
  // another chat and nothing left open in one shows up in the next. Handlers wrapped in
  // `andFocusField` bring people back to the field after a click elsewhere in the composer.
  return (
    <div className="chat-composer">
      {turn && (
        <QueuedMessages
          {...turn}
          onSendQueued={andFocusField(turn.onSendQueued)}
          onSteerQueued={andFocusField(turn.onSteerQueued)}
          onRemoveQueued={andFocusField(turn.onRemoveQueued)}
        />
      )}
      {commands.suggestions.length > 0 && (
        <CommandSuggestions
          id={listId}
          suggestions={commands.suggestions}
          active={commands.active}
          thinkingVisible={props.commands?.thinkingVisible === true}
          onComplete={commands.complete}
        />
      )}
      <ComposerBox {...files.dropHandlers} onPaste={files.onPaste}>
        <textarea
          ref={field}
          aria-label={label}
          aria-autocomplete={props.commands && 'list'}
          aria-controls={commands.suggestions.length > 0 ? listId : undefined}
          aria-activedescendant={commands.active && suggestionId(listId, commands.active)}
          placeholder={previewPrompt ?? placeholder}
          rows={1}
          // Not "readOnly": input methods would rest, and the first key of a Chinese word would stand there as a letter.
          value={previewPrompt ? '' : draft}
          onChange={({ target }) => {
            // An error of a command goes as soon as people write on. During a preview the field
            // itself is empty, so its value holds just the new characters: with the draft "Hi",
            // typing "x" gives "Hix" and not "x".
            commands.clearError()
            onDraftChange(chatKey, previewPrompt ? draft + target.value : target.value)
          }}
          onKeyDown={onKeyDown}
        />
        {files.isDragActive && <div className="composer-drop">Drop files to attach them</div>}
        {files.filePicker}
        <ChatAttachmentList
          items={files.list}
          onRemove={andFocusField(files.remove)}
          onRetry={andFocusField(files.retry)}
        />
        {alerts.map((text) => (
          <ComposerAlert key={text}>{text}</ComposerAlert>
        ))}
        <div className="composer-actions">
          <ComposerOptions
            key={chatKey}
            onUpload={files.openFilePicker}
            localFolder={localFolder}
            globalSearch={globalSearch}
            onDone={focusField}
          />
          {reasoning && <ThinkingEffortSlider {...reasoning} />}
          {approval && (
            <ApproveModePicker
              key={`mode of ${chatKey}`}
              {...approval}
              waiting={approval.waiting || localFolder?.pending}
              onPendingChange={(isPending) => setChanging(isPending ? chatKey : null)}
            />
          )}
          <span className="composer-space" />
          {bridge && (
            <MicrophoneButton
              dictation={dictationOf(bridge)}
              chatKey={chatKey}
              onDraftChange={onDraftChange}
              onOpenSettings={props.onOpenDictationSettings}
              onStop={focusField}
              onError={showNotice}
            />
          )}
          <SendButtons
            turn={turn}
            hasDraft={hasDraft}
            isCommand={commands.command !== null}
            disabled={obstacle}
            waiting={isWaiting}
            onSend={(steer) => void send(steer)}
            onStop={andFocusField(turn?.onStop)}
          />
        </div>
      </ComposerBox>
      {(turn?.queue || localFolder) && (
        <div className="composer-foot">
          {localFolder && <LocalFolderChip {...localFolder} onRemove={focusField} />}
          {isBusy && (turn?.isReconnecting || !usesTouch()) && (
            <span role={turn?.isReconnecting ? 'status' : undefined}>
              {turn?.isReconnecting ? 'Reconnecting…' : `Enter to queue · ${steerKeys()} to steer`}
            </span>
          )}
        </div>
      )}
    </div>
  )
}
