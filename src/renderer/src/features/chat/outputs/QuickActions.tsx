import { CornerDownRight } from 'lucide-react'
import { useRef, useState } from 'react'
import { ConsentButton } from '@renderer/kit/controls/ConsentButton'
import './outputs.css'

interface QuickActionsProps {
  actions: readonly string[]
  label?: string
  /** Returns whether the text was taken. */
  onSubmit: (action: string) => boolean
}

/** What somebody may want to say next; a press sends it. */
export function QuickActions({
  actions,
  label = 'Suggested follow-up questions',
  onSubmit,
}: QuickActionsProps) {
  /** Set at once: the second click of a double click comes before anything is drawn again. */
  const isChosen = useRef(false)
  const [isSent, setIsSent] = useState(false)
  if (actions.length === 0) return null

  function choose(action: string) {
    if (isChosen.current) return
    isChosen.current = onSubmit(action)
    setIsSent(isChosen.current)
  }

  return (
    <div className="quick-actions" role="group" aria-label={label}>
      {actions.map((action) => (
        <ConsentButton key={action} variant="plain" waiting={isSent} onClick={() => choose(action)}>
          <CornerDownRight />
          <span>{action}</span>
        </ConsentButton>
      ))}
    </div>
  )
}
