import {
  ActivityList,
  AWAY_NOTE,
  LiveStatus,
  rowsForScene,
  type SearchScene,
  titleForScene,
} from '@renderer/features/transcript'
import { useOnlineStatus } from '@renderer/services/useOnlineStatus'
import './outputs.css'

/** Stands in for an answer until the deployment has taken the question up. */
export function SearchingState({ scene, note }: { scene: SearchScene; note?: string }) {
  const isOnline = useOnlineStatus()
  const obstacle = isOnline ? note : AWAY_NOTE
  if (obstacle) return <LiveStatus label={obstacle} />
  return (
    <div className="searching-state">
      <LiveStatus label={titleForScene(scene)} />
      <ActivityList rows={rowsForScene(scene)} variant="searching" />
    </div>
  )
}
