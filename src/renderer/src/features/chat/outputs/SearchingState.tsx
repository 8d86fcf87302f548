import {
  ActivityList,
  LiveStatus,
  rowsForScene,
  type SearchScene,
  titleForScene,
} from '@renderer/features/transcript'
import { useOnlineStatus } from '@renderer/services/useOnlineStatus'
import './outputs.css'

/** Stands in for an answer until the deployment has taken the question up. */
export function SearchingState({ scene }: { scene: SearchScene }) {
  const isOnline = useOnlineStatus()
  if (!isOnline) return <LiveStatus label="Waiting for the connection" />
  return (
    <div className="searching-state">
      <LiveStatus label={titleForScene(scene)} />
      <ActivityList rows={rowsForScene(scene)} variant="searching" />
    </div>
  )
}
