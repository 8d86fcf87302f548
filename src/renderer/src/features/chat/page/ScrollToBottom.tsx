import { ArrowDown } from 'lucide-react'
import { useWaitingProposals } from '../approvals/useWaitingProposals'
import { focusComposer } from './focusComposer'

/** Leads back to the end. A dot says that an agent waits there for the person. */
export function ScrollToBottom({ onClick }: { onClick: () => void }) {
  const isWaitedFor = useWaitingProposals().inMessages.length > 0
  return (
    <button
      type="button"
      className="scroll-to-bottom"
      aria-label="Scroll to bottom"
      aria-description={isWaitedFor ? 'An approval is waiting there' : undefined}
      title="Scroll to bottom"
      onClick={() => {
        // It goes as soon as the end is there.
        focusComposer()
        onClick()
      }}
    >
      <ArrowDown />
      {isWaitedFor && <i aria-hidden="true" />}
    </button>
  )
}
