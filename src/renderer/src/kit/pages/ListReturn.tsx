import { useEffect, useRef } from 'react'
import { BackButton } from '../controls/BackButton'
import { recoverFocus } from '../controls/recoverFocus'
import { nextFrame } from '../lib/nextFrame'

const CHOSEN = '[aria-current], [role="tab"][aria-selected="true"]'

interface ListReturnProps {
  /** What the list is called. */
  title: string
  onReturn(): void
}

/**
 * The way back from what is chosen to its list, in a window without room for both. It stands between the two, in an
 * element of the class `takes-turns`, which also has `covers-list` as long as this is there. Wider windows don't show it.
 */
export function ListReturn({ title, onReturn }: ListReturnProps) {
  const button = useRef<HTMLButtonElement>(null)
  const entry = useRef<Element | null>(null)
  const findList = () => button.current?.closest('.takes-turns')?.firstElementChild
  useEffect(() => {
    const list = findList()
    entry.current = list?.querySelector(CHOSEN) ?? list?.querySelector('button') ?? null
  })
  useEffect(() => {
    // The entry that was pressed is covered. In a wider window it keeps the focus: nothing hidden can take that.
    // In a page that has just been loaded, everybody would see the ring of the keyboard.
    if (navigator.userActivation?.hasBeenActive !== false) recoverFocus(button.current, findList())
    return () => void nextFrame(() => recoverFocus(entry.current))
  }, [])

  return (
    <div className="list-return">
      <BackButton ref={button} aria-label={`Back to ${title}`} onClick={onReturn}>
        {title}
      </BackButton>
    </div>
  )
}
