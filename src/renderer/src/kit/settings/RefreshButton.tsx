import { RefreshCw } from 'lucide-react'
import { IconButton } from '../controls/IconButton'
import { Spinner } from '../controls/Spinner'

interface RefreshButtonProps {
  /** What it is called where "Refresh" alone says too little. */
  label?: string
  isRefreshing: boolean
  onRefresh(): void
}

/** Reads a section again, whenever somebody wants to be sure. */
export const RefreshButton = ({
  label = 'Refresh',
  isRefreshing,
  onRefresh,
}: RefreshButtonProps) => (
  <IconButton
    variant="borderless"
    size="sm"
    aria-label={label}
    title="Refresh"
    waiting={isRefreshing}
    onClick={onRefresh}
  >
    {isRefreshing ? <Spinner /> : <RefreshCw />}
  </IconButton>
)
