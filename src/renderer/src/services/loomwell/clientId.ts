import { uniqueId } from '@shared/ids/uniqueId'

/**
 * Names this page in the documents that it writes. The deployment repeats it as the `origin` of the event
 * that follows, so that no window takes its own change for news.
 */
export const CLIENT_ID = uniqueId()
