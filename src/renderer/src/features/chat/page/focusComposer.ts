const fieldIn = (place: string) => () =>
  document.querySelector<HTMLElement>(`${place} .bottom-composer textarea`)

/** The field below the transcript. */
export const composerField = fieldIn('.chat-page')

/** The same beside a document, which may cover the main chat. */
export const sideChatField = fieldIn('.side-chat')

/** Lets people go on below the transcript. */
export const focusComposer = () => composerField()?.focus()

export const focusSideChat = () => sideChatField()?.focus()
