import { toast } from '@renderer/kit/toasts/toastStore'

export const NOT_SAVED = 'Couldn’t save the file. Please try again.'

/** Tells whoever wanted a file on their disk that it isn't there. */
export function tellNotSaved(failure: unknown): void {
  console.error('Failed to save a file', failure)
  toast.error(NOT_SAVED)
}
