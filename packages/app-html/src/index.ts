export { buildUpdatedContent, DATA_ID_ATTR, extractSyncRoot, SYNC_ROOT_ATTR } from './syncRoot.ts'
export {
  assembleStructuralResolution,
  CONFLICT_ATTR,
  CONFLICT_ATTR_PREFIX,
  conflictAttr,
  type ConflictSide,
  parseStructuralConflicts,
  type StructuralConflictCandidate,
  type StructuralConflictNode,
  type StructuralResolutionPicks,
} from './structuralConflicts.ts'
export { textMarkers } from './textMarkers.ts'
