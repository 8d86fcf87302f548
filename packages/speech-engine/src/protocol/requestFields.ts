/*
 * Holds one runtime check for each request type, against which `serve` tests a parsed line before
 * a handler sees it. The keys of the table double as the list of known request names. Because the
 * table is typed over `SpeechRequestType`, a request added to the protocol without an entry here
 * does not compile. Checks that several requests share are built once and reused.
 */
import { filledText, flag, having, nullable, oneOf, safeInteger } from '@shared/json/checks'
import type { Check } from '@shared/json/checks'
import type { SpeechRequestFields, SpeechRequestType } from '@shared/speechProtocol'

const nothing = having({})
const model = having({ modelId: filledText })
const recording = having({ recordingId: filledText })
const recordingFolder = having({ recordingId: filledText, dir: filledText })
const enabled = having({ enabled: flag })
/**
 * Spread into the checks of both 'stop-recording' and 'cancel', so the two name a capture by the
 * same pair of fields and cannot drift apart.
 */
const captureName = { sessionId: filledText, captureGeneration: safeInteger(1) }

/** What each request must bring along. */
export const REQUEST_FIELDS: { [T in SpeechRequestType]: Check<SpeechRequestFields<T>> } = {
  'list-input-devices': nothing,
  'list-models': nothing,
  'download-model': having({ modelId: filledText, door: filledText }),
  'delete-model': model,
  'set-selected-model': model,
  'set-meeting-model': model,
  'set-input-device': having({ deviceId: nullable(filledText) }),
  'set-meeting-detection': enabled,
  'get-state': nothing,
  preload: nothing,
  'preload-meeting': nothing,
  'start-recording': having({}, { partialMode: oneOf(['calendar']), sessionId: filledText }),
  'stop-recording': having({}, { delivery: oneOf(['response']), ...captureName }),
  cancel: having({}, captureName),
  'set-audio-metering': enabled,
  'start-meeting-recording': having({ recordingId: filledText, dir: filledText, keepAudio: flag }),
  'stop-meeting-recording': recording,
  'cancel-meeting-recording': recording,
  'rearm-meeting-capture': recording,
  'retry-meeting-microphone': recording,
  'import-meeting-recording': having({
    recordingId: filledText,
    dir: filledText,
    sourcePath: filledText,
  }),
  'retranscribe-meeting-recording': recordingFolder,
  'prime-system-audio-permission': nothing,
}
