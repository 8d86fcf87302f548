/*
 * Pins what a press on the button does and how it is labelled, each row changing a few fields of
 * an idle state that is ready to record.
 */
import { expect, it } from 'vitest'
import { orbLabel, orbMode, type TalkState } from './orbState'

const idle: TalkState = {
  phase: 'idle',
  isSpeechReady: true,
  canSetUpVoice: false,
  isShown: false,
  unseen: null,
  isWorking: false,
  isUnconfirmed: false,
  isDisabled: false,
  error: '',
}

// Rows with two changes fix the precedence: recording wins over working, and an unconfirmed
// message hides the news of a ready reply.
it.each<[Partial<TalkState>, string, string]>([
  [{}, 'record', 'Record Calendar message'],
  [{ isDisabled: true }, 'record', 'Calendar is getting ready'],
  [{ unseen: 'stopped' }, 'record', 'Record Calendar message, Calendar stopped'],
  [{ phase: 'recording', isWorking: true }, 'stop', 'Finish recording and send'],
  [{ phase: 'transcribing' }, 'busy', 'Finishing transcription'],
  [{ isWorking: true, isShown: true }, 'progress', 'Hide Calendar progress'],
  [
    { isUnconfirmed: true, unseen: 'ready' },
    'panel',
    'Open Calendar conversation, last message not confirmed',
  ],
  [{ isSpeechReady: false, isShown: true }, 'panel', 'Hide Calendar conversation'],
])('with %j a press means "%s"', (change, mode, label) => {
  const state = { ...idle, ...change }
  expect([orbMode(state), orbLabel(state)]).toEqual([mode, label])
})
