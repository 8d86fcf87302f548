import { CircleAlert, RefreshCw } from 'lucide-react'
import { Button } from '@renderer/kit/controls/Button'
import { EmptyNote } from '@renderer/kit/controls/EmptyNote'

/** Stands where something could not be read, until somebody tries again. */
export const ReadFailure = ({ error, onRetry }: { error: string; onRetry(): void }) => (
  <EmptyNote role="alert" icon={<CircleAlert />} title={error}>
    <Button onClick={onRetry}>
      <RefreshCw />
      Retry
    </Button>
  </EmptyNote>
)
