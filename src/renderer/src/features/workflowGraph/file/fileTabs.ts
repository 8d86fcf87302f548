import { createContext } from 'react'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'

/** A workflow's file that has a tab of its own beside the page. */
export interface WorkflowFileTab {
  documentId: string
  path: string
  title: string
}

interface WorkflowFileTabsState {
  files: readonly WorkflowFileTab[]
  /** The document whose tab shows; null for the page. */
  selected: string | null
}

export interface WorkflowFileTabs {
  readonly store: ReadableStore<WorkflowFileTabsState>
  /** Shows a file. One that is open already keeps its tab. */
  open(file: WorkflowFileTab): void
  select(documentId: string | null): void
  close(documentId: string): void
}

export function createWorkflowFileTabs(): WorkflowFileTabs {
  const store = createStore<WorkflowFileTabsState>()(() => ({ files: [], selected: null }))
  return {
    store,
    open: (file) =>
      store.setState(({ files }) => {
        const place = files.findIndex(({ documentId }) => documentId === file.documentId)
        return {
          files: place < 0 ? [...files, file] : files.with(place, file),
          selected: file.documentId,
        }
      }),
    select: (selected) => store.setState({ selected }),
    close: (documentId) =>
      store.setState(({ files, selected }) => ({
        files: files.filter((file) => file.documentId !== documentId),
        selected: selected === documentId ? null : selected,
      })),
  }
}

/** Null where there is no room for tabs. */
export const WorkflowFileTabsContext = createContext<WorkflowFileTabs | null>(null)
