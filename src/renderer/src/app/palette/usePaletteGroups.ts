import { useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { readRecentDocuments } from '@renderer/features/documents'
import type { Connection } from '@renderer/services/session/connection'
import {
  actionRows,
  contentRow,
  createFileFinder,
  recentRows,
  type PaletteGroup,
  type PaletteRow,
} from './paletteRows'
import type { KnowledgeFileIndex, KnowledgeFileIndexController } from './sources/knowledgeFileIndex'
import { type PaletteContents, usePaletteContents } from './sources/usePaletteContents'
import { useCommandActions, type CommandActionProps } from './useCommandActions'

export interface PaletteSources {
  connection: Connection
  fileIndex: KnowledgeFileIndexController
  filesCompanyWideSearch: boolean
  /** Whose recent documents are listed. */
  filesScopeKey: string
  onlyDocuments: boolean
  commands: CommandActionProps
}

interface PaletteResult {
  groups: readonly PaletteGroup[]
  /** The rows of all groups. */
  rows: readonly PaletteRow[]
  notice: string | null
  isSearchingContents: boolean
}

const NO_ROWS: readonly PaletteRow[] = []

/** What the palette lists for a query; for an empty one, what people are likely to want next. */
export function usePaletteGroups(query: string, sources: PaletteSources): PaletteResult {
  const { connection, fileIndex, filesCompanyWideSearch, filesScopeKey, onlyDocuments } = sources
  const actions = useCommandActions(sources.commands)
  const index = useStore(fileIndex.store)
  const contents = usePaletteContents(connection, query, filesCompanyWideSearch)
  const [recents] = useState(() => readRecentDocuments(filesScopeKey))

  // Going through all files is what costs time; a moved selection must not repeat it.
  const recent = useMemo(() => recentRows(recents, index), [recents, index])
  const findFiles = useMemo(() => createFileFinder(index.entries), [index.entries])
  const isSearchingFiles = query !== '' && index.status === 'loading'
  const isSearchingContents = contents.status === 'loading'

  const files = findFiles(query)
  const isElsewhere = contents.results.length > 0 || isSearchingContents || isSearchingFiles
  const isAlone = files.rows.length === 0 && !isElsewhere
  const found = onlyDocuments ? NO_ROWS : actionRows(query, actions, isAlone)
  const hasBetter = files.areScattered && (found.length > 0 || isElsewhere)

  const groups: PaletteGroup[] = [
    { title: 'Recent', rows: query ? NO_ROWS : recent },
    { title: 'Actions', rows: found },
    { title: 'Files', rows: hasBetter ? NO_ROWS : files.rows, isLoading: isSearchingFiles },
    {
      title: 'Contents',
      rows: contents.results.map(contentRow),
      staleRows: contents.previous?.map(contentRow),
      isLoading: isSearchingContents,
    },
  ]
  const rows = groups.flatMap((group) => group.rows)
  return {
    groups: groups.filter((group) => group.rows.length > 0 || group.isLoading),
    rows,
    notice: paletteNotice(query, rows.length > 0, index.status, contents.status),
    isSearchingContents,
  }
}

const FAILED: readonly string[] = ['partial', 'unavailable']
const MORE_FILES = 'More files may be available. Refine your search.'

/** What there is to say about a search: why it found nothing, or that there may be more. */
function paletteNotice(
  query: string,
  hasRows: boolean,
  index: KnowledgeFileIndex['status'],
  contents: PaletteContents['status'],
): string | null {
  if (!query) return hasRows ? null : 'Type to find a document.'
  const hasFailed = FAILED.includes(index) || FAILED.includes(contents)
  const isEmpty = !hasRows && index !== 'loading' && contents !== 'loading'
  if (hasFailed) {
    return isEmpty
      ? 'Search could not be completed. Try again.'
      : 'Some results could not be loaded.'
  }
  if (index === 'limited') return MORE_FILES
  if (!isEmpty) return null
  return contents === 'unknown' ? 'No matches returned.' : 'No matches.'
}
