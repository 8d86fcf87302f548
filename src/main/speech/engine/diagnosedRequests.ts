/*
 * Ties speech requests to the recording diagnostics: choosing a watcher notes at once that the
 * request begins, and the caller later reports its outcome through one of the two returned
 * callbacks.
 */
import type { SpeechRequestType } from '@shared/speechProtocol'
import type { RecordingDiagnostics } from './recordingDiagnostics'

interface WatchedRequest {
  succeeded(): void
  failed(): void
}

const UNWATCHED: WatchedRequest = { succeeded() {}, failed() {} }

/** Notes how the requests of a meeting recording went. */
export function watchMeetingRequest(
  type: SpeechRequestType,
  diagnostics: RecordingDiagnostics,
): WatchedRequest {
  const endAsFailed = () => {
    // The failure is written before the watch closes, so it precedes the final health record.
    diagnostics.lifecycle('request-failed')
    diagnostics.end()
  }
  switch (type) {
    case 'start-meeting-recording':
      diagnostics.start()
      // These methods are handed over detached from their object, so they must not rely on `this`.
      return { succeeded: diagnostics.confirmed, failed: endAsFailed }
    case 'stop-meeting-recording':
    case 'cancel-meeting-recording':
      diagnostics.lifecycle('stop-requested')
      return { succeeded: diagnostics.end, failed: endAsFailed }
    case 'rearm-meeting-capture':
      diagnostics.lifecycle('rearm-requested')
      return {
        succeeded: () => diagnostics.lifecycle('rearm-confirmed'),
        failed: () => diagnostics.lifecycle('request-failed'),
      }
    default:
      return UNWATCHED
  }
}
