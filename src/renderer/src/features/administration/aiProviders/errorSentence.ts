import { formatLoomwellError } from '@renderer/services/loomwell/transport'

/** For an error that more is said after. */
export const errorSentence = (error: Error): string =>
  formatLoomwellError(error).replace(/([^.!?…])$/, '$1.')
