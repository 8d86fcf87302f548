export { DocumentReader } from './DocumentReader'
export { PinnedApplicationView } from './PinnedApplicationView'
