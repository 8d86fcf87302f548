export * from './addresses'
export * from './errors'
export * from './json'
