import type { AiProvider } from '@renderer/services/loomwell/aiProviders/aiProviderRecords'

/** Azure is set up and never used. */
export const isRestricted = ({ adapter_type }: AiProvider): boolean => adapter_type === 'azure'
