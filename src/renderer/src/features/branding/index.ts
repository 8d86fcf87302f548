export { BrandMark } from './BrandMark'
export { BrandingProvider, useBranding } from './BrandingProvider'
