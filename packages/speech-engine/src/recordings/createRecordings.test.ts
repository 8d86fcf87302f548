import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createTestClock } from '@shared/testing/testClock'
import { expect, it, onTestFinished } from 'vitest'
import { SAMPLE_RATE } from '../audio/pcm'
import { createRecordings } from './createRecordings'
import { createWavWriter } from './wavFile'

it('reads no more of a recording that is not wanted any more', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'recording-'))
  onTestFinished(() => rmSync(dir, { recursive: true }))
  mkdirSync(join(dir, 'audio'))
  const sound = createWavWriter(join(dir, 'audio/me.wav'))
  sound.append(new Int16Array(60 * SAMPLE_RATE))
  sound.close()

  const recordingId = 'a'
  let utterances = 0
  const { handlers } = createRecordings({
    audio: {
      devices: async () => [],
      watchUse: () => () => {},
      capture: async () => ({ stop: async () => {} }),
    },
    clock: createTestClock(),
    emit: () => {},
    microphone: () => null,
    preload: async () => {},
    begin() {
      utterances += 1
      // The handler aborts before its first wait, so the reading is already cancelled when `begin`
      // returns. The utterance still ends well with 'said', so the rejection can come only from
      // the cancellation.
      void handlers['cancel-meeting-recording']({ recordingId })
      return { feed() {}, cancel() {}, partial: async () => '', end: async () => 'said' }
    },
    // Answers true to whatever it gets, so the file's zeros are not passed over as silence.
    createDetector: () => () => true,
  })
  await expect(handlers['retranscribe-meeting-recording']({ recordingId, dir })).rejects.toThrow(
    'cancelled',
  )
  expect(utterances).toBe(1)
})
