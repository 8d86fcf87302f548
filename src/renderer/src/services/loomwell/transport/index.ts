export * from './errors'
export * from './errorWording'
export * from './runtime'
export * from './transport'
