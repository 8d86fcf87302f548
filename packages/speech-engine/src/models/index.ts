export { createModels, type Models } from './createModels'
export { createLoadedModels, type LoadedModels } from './loadedModels'
