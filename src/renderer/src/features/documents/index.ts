export {
  type FilesSearch,
  FilesSearchProvider,
  forgetSearchWithDeployments,
  useFilesSearch,
  useFilesSearchController,
} from './companyWideSearch/filesSearch'
export type { PinnedApplication } from './pins/pinnedApplication'
export { PinApplicationIconPicker } from './pins/PinApplicationIconPicker'
export { SidebarApplicationIcon } from './pins/SidebarApplicationIcon'
export { pinnedApplicationsOf, usePinnedApplications } from './pins/usePinnedApplications'
export { checkDocumentAccess } from './reader/checkDocumentAccess'
export { createDocumentReader } from './reader/createDocumentReader'
export {
  type DocumentReaderController,
  type DocumentReaderSnapshot,
  type DocumentReaderState,
  closedDocumentReaderState,
  documentName,
} from './reader/documentReaderTypes'
export {
  type OpenClick,
  isDocumentWindowModifierClick,
  openDocumentInWindowOnModifierClick,
  snapshotDocumentOpenClickEvent,
} from './reader/documentWindowClick'
export { readerContentOf } from './reader/readReaderContent'
export {
  type RecentDocument,
  filterLiveRecents,
  nameRecentDocument,
  readRecentDocuments,
  recordRecentDocument,
} from './recentDocuments'
export { DocumentReaderProvider, useDocumentReader } from './reader/useDocumentReader'
export { hasEditor, isSlideDocument, saysReadOnly, viewerToolsLabel } from './documentKinds'
export { saveSessionsOf } from './saving/saveSessions'
export { useUnsavedDocumentNotices } from './saving/useUnsavedDocumentNotices'
export { EntityPreview } from './preview/EntityPreview'
export { RawSourceView } from './preview/RawSourceView'
export { type PreviewNode, previewNodeOf } from './preview/previewNode'
export { showAsset } from './reader/showAsset'
export { DocumentHistoryPanel } from './history/DocumentHistoryPanel'
export { type NodeTools, useNodeTools } from './nodeTools/useNodeTools'
export { DocumentAccessLayer } from './access/DocumentAccessLayer'
export { showDocumentAccess } from './access/openedAccess'
export { ClassificationControl } from './classification/ClassificationControl'
export { offerClassificationUndo } from './classification/offerClassificationUndo'
export {
  isWaiting,
  matchingPeople,
  type PeopleSearch,
  type PeopleSearchState,
} from './people/createPeopleSearch'
export { PeoplePicker } from './people/PeoplePicker'
export { usePeopleSearch } from './people/usePeopleSearch'
export { PersonRow } from './people/PersonRow'
export type { DocumentEditor } from './editor/createDocumentEditor'
export { ToolButton } from './editor/toolbar/ToolButton'
/** Loaded when somebody writes: it is large. */
export const loadTextEditor = async () => (await import('./editor/textEditor')).createTextEditor
