import type { DesktopHost, HostDialogs } from '@loomwell/desktop-host'

export async function reportFailure(
  dialogs: HostDialogs,
  error: unknown,
  title = 'Dictation failed',
): Promise<void> {
  await dialogs.showMessage({
    kind: 'error',
    title,
    message: (error instanceof Error && error.message) || 'Could not transcribe the recording.',
    buttons: ['OK'],
    defaultButton: 0,
    cancelButton: 0,
  })
}

/** For what a person will notice anyway, and would wonder about. */
export function explain(
  { notifications, dialogs }: Pick<DesktopHost, 'notifications' | 'dialogs'>,
  title: string,
  body: string,
): void {
  const showDialog = () => void reportFailure(dialogs, new Error(body), title)
  if (notifications.isSupported) notifications.show({ title, body, onFailed: showDialog })
  else showDialog()
}

const COPY = 0
const DISMISS = 1

/** The text as it was understood, for the person to put where it belongs. */
export async function offerTranscript(
  { dialogs, clipboard }: Pick<DesktopHost, 'dialogs' | 'clipboard'>,
  text: string,
): Promise<void> {
  try {
    const choice = await dialogs.showMessage({
      kind: 'warning',
      title: 'Dictation needs manual insertion',
      message: 'Your transcript may not have been fully inserted.',
      detail:
        'Check the destination before pasting to avoid duplicates. Line breaks, held modifiers, changed focus, or missing Accessibility permission can prevent automatic insertion. Copy transcript replaces your clipboard with the original text. You can also use Copy last dictation in the Loomwell menu bar or tray.',
      buttons: ['Copy transcript', 'Dismiss'],
      defaultButton: DISMISS,
      cancelButton: DISMISS,
    })
    if (choice === COPY) await clipboard.writeText(text)
  } catch (error) {
    console.error('[dictation] could not show transcript recovery', error)
  }
}
