import { useAccess } from '@renderer/features/access'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'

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
  return <ReadFailure text={error} retry="Refresh access" onRetry={refresh} />
}
