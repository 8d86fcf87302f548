/*
 * Shows one Space with a tab for people and a tab for Roles. Both tabs draw on a single
 * useSpaceAccess call made here, so switching between them keeps the same assignments and the same
 * verdict on who may change them.
 */
import { useStore } from 'zustand'
import { Tabs } from '@renderer/kit/controls/Tabs'
import type { AccessSpace } from '@renderer/services/loomwell/access/accessRecords'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { AccessError } from '../AccessError'
import { useAccessPlaces } from '../places'
import { SpacePeople } from './SpacePeople'
import { SpaceRoles } from './SpaceRoles'
import { useSpaceAccess } from './useSpaceAccess'

export function SpaceAccessDetail({ space }: { space: AccessSpace }) {
  const { spaces: place } = useAccessPlaces()
  // The tab lives in the place store rather than in component state, so it survives the remount
  // that comes with choosing another Space.
  const tab = useStore(place, (state) => state.tab)
  const access = useSpaceAccess(space)
  // A null manager also covers the time before own access has arrived; the read-only note
  // therefore waits for own.data.
  const { manager, own } = access

  return (
    <div className="section-detail">
      <header className="section-detail-header">
        <h2 title={space.name}>{space.name}</h2>
      </header>
      <p className="space-access-help">
        Manage direct access for people separately from access granted through Roles. Role and
        Public access still apply when direct access is removed.
      </p>
      {own.error && (
        <AccessError error={formatLoomwellError(own.error)} onRefresh={() => void own.refresh()} />
      )}
      <Tabs
        label="Space sharing"
        items={[
          { value: 'people', label: 'People' },
          { value: 'roles', label: 'Roles' },
        ]}
        value={tab}
        onChange={(next) => place.setState({ tab: next })}
      >
        {own.data && !manager && (
          <p className="section-note">
            {"You can inspect this Space's assignments but cannot change them."}
          </p>
        )}
        {tab === 'people' ? <SpacePeople {...access} /> : <SpaceRoles {...access} />}
      </Tabs>
    </div>
  )
}
