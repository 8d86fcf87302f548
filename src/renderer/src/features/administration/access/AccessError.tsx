import { useAccess } from '@renderer/features/access'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'

interface AccessErrorProps {
  error: string
  /** Reads more than what the person may do. */
  onRefresh?(): void
}

/** Often access has just been changed by somebody else, so everything can be read anew. */
export function AccessError({ error, onRefresh }: AccessErrorProps) {
  const { refreshAccessProfile } = useAccess()
  function refresh() {
    refreshAccessProfile()
    onRefresh?.()
  }
  return (
    <div className="settings-list-error" role="alert">
      <FormMessage>{error}</FormMessage>
      <Button onClick={refresh}>Refresh access</Button>
    </div>
  )
}
