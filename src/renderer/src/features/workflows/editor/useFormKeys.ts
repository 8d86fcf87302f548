import type { RefObject } from 'react'
import { usePageEscape } from '@renderer/kit/controls/usePageEscape'

/**
 * For the keyboard, all other steps lie between a step and its form. So Enter on the step that is open goes on into
 * the form, and Escape there comes back. Returns what the first of them does.
 */
export function useFormKeys(page: RefObject<HTMLElement | null>): () => void {
  const form = () => page.current?.querySelector('.workflow-form')
  usePageEscape(() => {
    if (!form()?.contains(document.activeElement)) return
    page.current?.querySelector<HTMLElement>('.workflow-card[aria-current="true"]')?.focus()
  })
  return () => {
    // Whoever points at the step once more wants to stay there.
    if (!document.activeElement?.matches(':focus-visible')) return
    form()?.querySelector<HTMLElement>('input, select, textarea')?.focus()
  }
}
