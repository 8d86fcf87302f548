export { buildUpdatedContent, extractSyncRoot } from './syncRoot.ts'
export {
  assembleStructuralResolution,
  type ConflictSide,
  parseStructuralConflicts,
  type StructuralConflictNode,
  type StructuralResolutionPicks,
} from './structuralConflicts.ts'
export { textMarkers } from './textMarkers.ts'
