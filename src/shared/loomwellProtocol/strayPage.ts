import { isRecord } from '../json/records'

const STRAY_PAGE = 'stray_page'

/**
 * The detail of a failure whose answer is no JSON. A network that wants people to sign in first answers every request
 * with its own page, as if all were well, and so do some proxies.
 */
export const detailOfMalformed = (text: string): { reason: string } | undefined =>
  text.trimStart().startsWith('<') ? { reason: STRAY_PAGE } : undefined

/** Whether a web page came in place of the deployment's answer: something on the way has sent it. */
export const isStrayPage = (failure: unknown): boolean =>
  isRecord(failure) && isRecord(failure.detail) && failure.detail.reason === STRAY_PAGE
