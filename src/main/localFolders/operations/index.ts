export { createDispatcher } from './dispatcher'
export { createOperationJournal, JOURNAL_FILE } from './journal'
