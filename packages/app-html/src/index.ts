export {
  assembleStructuralResolution,
  type ConflictSide,
  parseStructuralConflicts,
  type StructuralConflictNode,
  type StructuralResolutionPicks,
} from './structuralConflicts.ts'
export { textMarkers } from './textMarkers.ts'
export { appendToPage } from './liveRoot/appendToPage.ts'
export { createPageWriter } from './liveRoot/writePage.ts'
