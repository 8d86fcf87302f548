import {
  ActivityList,
  AWAY_NOTE,
  LiveStatus,
  type SearchScene,
  titleForScene,
} from '@renderer/features/transcript'
import { knownSpaces } from '@renderer/services/loomwell/knowledge/spaces'
import { useConnection } from '@renderer/services/session/connection'
import { useOnlineStatus } from '@renderer/services/workspace/useOnlineStatus'
import './outputs.css'

const MOST_SPACES = 5

/** Stands in for an answer until the deployment has taken the question up. */
export function SearchingState({ scene, note }: { scene: SearchScene; note?: string }) {
  const isOnline = useOnlineStatus()
  const connection = useConnection()
  const known = connection ? knownSpaces(connection.transport) : []
  const spaces = known.filter(({ status }) => status !== 'trashed').slice(0, MOST_SPACES)
  const obstacle = isOnline ? note : AWAY_NOTE
  if (obstacle) return <LiveStatus label={obstacle} />
  return (
    <div className="searching-state">
      <LiveStatus label={titleForScene(scene)} />
      <ActivityList
        rows={spaces.map(({ name }) => ({ label: name, iconKey: 'loomwell' }))}
        variant="searching"
      />
    </div>
  )
}
