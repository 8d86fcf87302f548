export * from './requests'
export * from './events'
export type * from './messages'
