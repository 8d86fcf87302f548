export { BlueprintLibrary } from './BlueprintLibrary'
export { useBlueprintConnection } from './useBlueprintConnection'
