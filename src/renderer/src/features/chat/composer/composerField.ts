import { offerFocus } from '@renderer/kit/lib/offerFocus'

/** Keeps what it found: looking for it takes its time below a long conversation. */
function fieldIn(place: string) {
  let known: HTMLElement | null = null
  return (): HTMLElement | null => {
    if (!known?.isConnected) known = document.querySelector(`${place} .bottom-composer textarea`)
    return known
  }
}

/** The field below the transcript. */
export const composerField = fieldIn('.chat-page')

/** The same beside a document, which may cover the main chat. */
export const sideChatField = fieldIn('.side-chat')

/** Lets people go on below the transcript. */
export const focusComposer = () => offerFocus(composerField())

/** Replaces what stands in the field, as typing does: Ctrl+Z brings it back. */
export function replaceComposerText(text: string) {
  composerField()?.focus()
  document.execCommand('selectAll')
  document.execCommand('insertText', false, text)
}
