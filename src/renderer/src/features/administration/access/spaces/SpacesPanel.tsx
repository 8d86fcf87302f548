/*
 * Pairs a searchable, paged list of Spaces with the access details of the chosen one. The choice
 * lives in the shared place store, while the search text is local to the panel. Choosing and
 * returning both go through `choose`, which cancels a pending change before the detail switches.
 */
import { useState } from 'react'
import { useStore } from 'zustand'
import { ListItemCard } from '@renderer/kit/controls/ListItemCard'
import { SearchField } from '@renderer/kit/controls/SearchField'
import { ListAndDetail } from '@renderer/kit/pages/ListAndDetail'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { PageTurner } from '@renderer/kit/settings/PageTurner'
import { RefreshButton } from '@renderer/kit/settings/RefreshButton'
import type { AccessSpace } from '@renderer/services/loomwell/access/accessRecords'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { usePagedList } from '@renderer/services/reading/pagedList'
import { useAccessProfile } from '../../knownAccess'
import { useAccessChanges } from '../accessChangesContext'
import { useAccessPlaces } from '../places'
import { useAccessApi } from '../useAccessApi'
import { SpaceAccessDetail } from './SpaceAccessDetail'
import '../accessSections.css'
import './SpacesPanel.css'

/** Spaces, each with the people and the Roles that get into it. */
export function SpacesPanel() {
  const api = useAccessApi()
  const { revision } = useAccessProfile()
  const { spaces: place } = useAccessPlaces()
  // The whole Space is stored, not its id, so the detail stays open when a search or another page
  // no longer lists it.
  const chosen = useStore(place, ({ space }) => space)
  const { cancel } = useAccessChanges()
  const [query, setQuery] = useState('')
  // The revision goes in with the query, tying the list to the current state of access.
  const list = usePagedList((page) => api.listSpaces(page), {
    idOf: ({ id }) => id,
    query,
    revision,
    remembered: 'spaces',
  })
  // Null closes the detail. The cancel comes first, so a change proposed for one Space does not
  // stay pending beside another. setState merges, so the stored tab is kept.
  function choose(space: AccessSpace | null) {
    cancel()
    place.setState({ space })
  }
  // The detail is keyed by Space id: another Space gets a fresh component, without the search text
  // or errors of the previous one. The refresh button shows progress only after a first answer, as
  // ListRest has the text for the initial load. An audience other than 'deployment' is labelled
  // Private.
  return (
    <ListAndDetail
      layout="section"
      className="spaces-panel"
      title="Spaces"
      tools={
        <RefreshButton
          label="Refresh Spaces"
          isRefreshing={list.isAnswered && list.isLoading}
          onRefresh={list.refresh}
        />
      }
      listStart={
        <SearchField
          label="Search Spaces"
          className="section-list-filter"
          value={query}
          onChange={setQuery}
        />
      }
      onReturn={chosen !== null && (() => choose(null))}
      detailLabel="Space access details"
      detail={chosen && <SpaceAccessDetail key={chosen.id} space={chosen} />}
      empty={{
        title: 'Spaces',
        text: 'Choose a Space to inspect its direct grants and Role attachments.',
      }}
    >
      {list.items.map((space) => (
        <ListItemCard
          key={space.id}
          selected={space.id === chosen?.id}
          tooltip={space.name}
          onSelect={() => choose(space)}
        >
          <b>{space.name}</b>
          <span>{space.audience === 'deployment' ? 'Public' : 'Private'}</span>
        </ListItemCard>
      ))}
      <ListRest
        {...list}
        error={list.error && formatLoomwellError(list.error)}
        hasItems={list.items.length > 0}
        texts={{
          loading: 'Loading Spaces…',
          empty: 'No accessible Spaces found. Try another search.',
          retry: 'Retry Space access',
        }}
        onRetry={list.refresh}
      />
      <PageTurner {...list} previous="Previous Spaces" next="Next Spaces" />
    </ListAndDetail>
  )
}
