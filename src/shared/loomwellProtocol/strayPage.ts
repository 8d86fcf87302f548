import { isRecord, recordOf } from '../json/records'

const STRAY_PAGE = 'stray_page'

/** The detail of a failure whose answer is no JSON: a deployment sends no web pages, but gateways and proxies do. */
export const detailOfStrayPage = (text: string): { reason: string } | undefined =>
  text.trimStart().startsWith('<') ? { reason: STRAY_PAGE } : undefined

/** Whether a web page came in place of the deployment's answer: something on the way has sent it. */
export const isStrayPage = (failure: unknown): boolean =>
  isRecord(failure) && isRecord(failure.detail) && failure.detail.reason === STRAY_PAGE

/**
 * Whether that page wants people to sign in to their network first: it comes as if all were well, or with a status
 * that `parseLoomwellFailure` leaves out. Any other status says what is wrong.
 */
export const isNetworkSignIn = (failure: unknown): boolean =>
  isStrayPage(failure) && !(Number(recordOf(failure).status) >= 400)
