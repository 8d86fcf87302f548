export { createBorrowedKeys } from './borrowedKeys'
export { createGlobalKeys, type GlobalKeys } from './globalKeys'
export { keyToken } from './keyTokens'
export { openKeyWorker } from './openKeyWorker'
