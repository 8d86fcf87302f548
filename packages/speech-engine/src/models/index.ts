export { createModels } from './createModels'
export { createLoadedModels } from './loadedModels'
