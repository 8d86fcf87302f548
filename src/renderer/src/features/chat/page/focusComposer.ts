/** Lets people go on in the field below the transcript. */
export const focusComposer = () =>
  document.querySelector<HTMLElement>('.bottom-composer textarea')?.focus()

/** The same beside a document, which may cover the main chat. */
export const focusSideChat = () =>
  document.querySelector<HTMLElement>('.side-chat .bottom-composer textarea')?.focus()
