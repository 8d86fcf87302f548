/** Lets people go on in the field below the transcript. */
export const focusComposer = () =>
  document.querySelector<HTMLElement>('.bottom-composer textarea')?.focus()
