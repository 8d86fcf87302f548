import { useEffect, useRef } from 'react'
import { focusAtEnd } from '@renderer/kit/lib/focusAtEnd'
import { nextFrame } from '@renderer/kit/lib/nextFrame'
import { offerFocus } from '@renderer/kit/lib/offerFocus'
import { takesText } from '@renderer/kit/lib/takesText'

/** Lets people write on in the field of a composer, whatever comes and goes around it. */
export function useComposerFocus(chatKey: string) {
  const field = useRef<HTMLTextAreaElement>(null)
  const hasAppeared = useRef(false)

  /** What is shown late leaves the focus to whoever writes elsewhere by now; another chat was asked for. */
  useEffect(
    () =>
      nextFrame(() => {
        const isShownLate = !hasAppeared.current && takesText(document.activeElement)
        hasAppeared.current = true
        if (!isShownLate) offerFocus(field.current, focusAtEnd)
      }),
    [chatKey],
  )

  const focusField = () => offerFocus(field.current)
  return {
    field,
    focusField,
    /** For a button that goes when it is pressed, and would take the focus with it. */
    andFocusField:
      <Args extends unknown[]>(act?: (...args: Args) => unknown) =>
      (...args: Args) => {
        focusField()
        act?.(...args)
      },
  }
}
