import { WifiOff } from 'lucide-react'
import { StatusStrip } from './StatusStrip'

export function OfflineNotice() {
  return (
    <StatusStrip icon={<WifiOff />}>
      You’re offline. Loomwell will reconnect when your connection is back.
    </StatusStrip>
  )
}
