import { asSentence, formatLoomwellError } from '@renderer/services/loomwell/transport'

/** For an error that more is said after. */
export const errorSentence = (error: Error): string => asSentence(formatLoomwellError(error))
