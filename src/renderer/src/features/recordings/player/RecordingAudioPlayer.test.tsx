/*
 * Plays the part of somebody who listens with the slider focused and presses Home twice.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { RecordingAudioPlayer } from './RecordingAudioPlayer'

it('leads back to the start each time that somebody presses Home while they listen', async () => {
  const meetings = { getAudioServer: async () => ({ port: 1, token: 'a' }) }
  const { container } = render(
    <RecordingAudioPlayer
      meetings={meetings}
      recordingId="a"
      channel="mixed"
      durationMs={60_000}
    />,
  )
  const audio = container.querySelector('audio') ?? expect.unreachable()
  const slider = screen.getByLabelText('Seek')
  // With focus on it the slider's value rests at 0 while the sound moves on, so the browser alone
  // would see no change on Home; the key handler has to seek.
  await act(async () => slider.focus())
  for (const listenedTo of [30, 20]) {
    audio.currentTime = listenedTo
    fireEvent.timeUpdate(audio)
    fireEvent.keyDown(slider, { key: 'Home' })
    expect(audio.currentTime).toBe(0)
  }
})
