import { lazyPage } from '@renderer/services/workspace/lazyPage'

export type { EmailComposer } from './createEmailComposer'
export { useEmailComposerController } from './useEmailComposerController'

/** Beside a chat while there are e-mails to review. */
export const EmailComposerPanel = lazyPage(
  async () => (await import('./EmailComposerPanel')).EmailComposerPanel,
)
