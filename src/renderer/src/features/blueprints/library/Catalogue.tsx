/*
 * Lays out the browsing view in three parts: the categories, the blueprints found and the details
 * of the selected one. Clicks and typing call the library, which changes its stores, and the
 * components render again from those. The list and the details are read into separate stores, so
 * one can wait or fail while the other stays usable.
 */
import { useRef } from 'react'
import { Search } from 'lucide-react'
import { useStore } from 'zustand'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { Button } from '@renderer/kit/controls/Button'
import { EmptyNote } from '@renderer/kit/controls/EmptyNote'
import { SearchField } from '@renderer/kit/controls/SearchField'
import { ListPane } from '@renderer/kit/pages/ListPane'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import type { BlueprintItem } from '@renderer/services/loomwell/blueprints/blueprintRecords'
import type { BlueprintStatus } from '@renderer/services/loomwell/blueprints/blueprintStatus'
import { useFirstFocus } from '../useFirstFocus'
import { BlueprintDetails } from './BlueprintDetails'
import './Catalogue.css'
import { type BlueprintLibrary, filterOf } from './createLibrary'

interface CatalogueProps {
  library: BlueprintLibrary
  status: BlueprintStatus
}

export function Catalogue({ library, status }: CatalogueProps) {
  const { category, selected } = useStore(library.store)
  const { data } = useStore(library.found.store)
  // An entry with the slug 'all' is dropped because the navigation puts its own first entry ahead,
  // whose null slug is what the library takes for no category.
  const categories = data?.categories.filter(({ slug }) => slug !== 'all') ?? []
  // Undefined when the selected blueprint is not among the loaded items, as can happen after
  // another search; the details then have no head to show until they are read.
  const shown = data?.items.find(({ slug }) => slug === selected)
  const detail = useRef<HTMLElement>(null)

  // With 'nearest', the page does not scroll if the details are already fully in view.
  function select(slug: string) {
    library.select(slug)
    // In a low window it stands below the list.
    detail.current?.scrollIntoView({ block: 'nearest' })
  }
  return (
    <div className="blueprint-columns">
      <nav aria-label="Blueprint categories">
        <ListPane className="blueprint-categories">
          {[{ slug: null, name: 'All Blueprints' }, ...categories].map(({ name, slug }) => (
            <button
              key={slug}
              type="button"
              data-list-entry=""
              aria-current={slug === category || undefined}
              onClick={() => library.showCategory(slug)}
            >
              {name}
            </button>
          ))}
        </ListPane>
      </nav>
      <section aria-label="Blueprint catalogue" className="blueprint-list">
        <FoundBlueprints library={library} selected={selected} onSelect={select} />
      </section>
      <section ref={detail} aria-label="Blueprint detail" className="blueprint-detail">
        <BlueprintDetails library={library} status={status} item={shown} />
      </section>
    </div>
  )
}

interface FoundBlueprintsProps {
  library: BlueprintLibrary
  selected: string | null
  onSelect(slug: string): void
}

function FoundBlueprints({ library, selected, onSelect }: FoundBlueprintsProps) {
  const state = useStore(library.store)
  const { data, error, isLoading } = useStore(library.found.store)
  const place = useRef<HTMLDivElement>(null)
  // The second argument is true only while nothing is selected; once details are shown, their
  // install button calls the same hook.
  useFirstFocus(place, selected === null)
  // Under a filter that could not be read stands nothing of the one before.
  const items = error && data?.filter !== filterOf(state) ? [] : (data?.items ?? [])
  // If a read for "answer" fails after results for "press", the two filters differ, so the rows
  // vanish and the error stands alone. If only the next page fails, the filter is the same and the
  // rows stay above the error. Without an error, old rows remain while the new filter is read.
  return (
    <>
      <div ref={place} className="blueprint-search">
        <SearchField label="Search Blueprints" value={state.query} onChange={library.search} />
      </div>
      {isLoading && data && (
        <p className="blueprint-updating" role="status">
          Updating catalogue…
        </p>
      )}
      <ListPane className="blueprint-items">
        {items.map((item) => (
          <BlueprintRow
            key={item.slug}
            item={item}
            isSelected={item.slug === selected}
            onSelect={() => onSelect(item.slug)}
          />
        ))}
        {isLoading && !data && <WaitingCard>Loading catalogue…</WaitingCard>}
        {error && <ReadFailure isAlone text={error} onRetry={library.retryList} />}
        {!isLoading && !error && items.length === 0 && (
          <EmptyNote icon={<Search />} title="No Blueprints match this search.">
            {null}
          </EmptyNote>
        )}
        {!error && data?.next_cursor && (
          <Button variant="ghost" loading={isLoading} onClick={library.loadMore}>
            Load more
          </Button>
        )}
      </ListPane>
    </>
  )
}

interface BlueprintRowProps {
  item: BlueprintItem
  isSelected: boolean
  onSelect(): void
}

/**
 * With undefined React leaves the attribute out, so unselected rows carry no aria-current at all.
 */
const BlueprintRow = ({ item, isSelected, onSelect }: BlueprintRowProps) => (
  <button
    type="button"
    data-list-entry=""
    aria-current={isSelected || undefined}
    onClick={onSelect}
  >
    <b>{item.title}</b>
    <small>{item.category.name}</small>
    <span>{item.description}</span>
  </button>
)
