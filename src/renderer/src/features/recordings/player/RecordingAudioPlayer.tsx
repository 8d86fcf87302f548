import { Pause, Play } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import type { AudioChannel, LoomwellBridge, RecordingServerInfo } from '@shared/bridge'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { formatTime, playerDuration } from './playerTimes'
import './RecordingAudioPlayer.css'

interface RecordingAudioPlayerProps {
  meetings: Pick<LoomwellBridge['meetings'], 'getAudioServer'>
  /** A player plays one file: give it a key of recording and channel. */
  recordingId: string
  channel: AudioChannel
  durationMs?: number
}

/** How many seconds a key leads on. The browser counts from the value of the slider, which may rest at another place. */
const STEPS: Readonly<Record<string, number | undefined>> = {
  Home: -Infinity,
  End: Infinity,
  ArrowLeft: -5,
  ArrowDown: -5,
  ArrowRight: 5,
  ArrowUp: 5,
  PageDown: -30,
  PageUp: 30,
}

export function RecordingAudioPlayer({
  meetings,
  recordingId,
  channel,
  durationMs,
}: RecordingAudioPlayerProps) {
  const audio = useRef<HTMLAudioElement>(null)
  const [address, setAddress] = useState<string>()
  const [hasFailed, setHasFailed] = useState(false)
  const [isPlaying, setIsPlaying] = useState(false)
  const [time, setTime] = useState(0)
  const slider = useRef<HTMLInputElement>(null)
  /** Stands still while somebody is on the slider and it plays: a screen reader says each change, over the sound. */
  const [told, setTold] = useState(0)
  const [ofElement, setOfElement] = useState(0)

  useEffect(() => {
    let isCurrent = true
    recordingAudioUrl(meetings, recordingId, channel).then(
      (url) => isCurrent && setAddress(url),
      () => isCurrent && setHasFailed(true),
    )
    return () => void (isCurrent = false)
  }, [meetings, recordingId, channel])

  if (hasFailed) return <p className="recording-audio-player">Audio unavailable</p>

  const duration = playerDuration(ofElement, durationMs)
  const shownTime = Math.min(time, duration)

  function toggle() {
    const element = audio.current
    if (!element) return
    // A file that cannot be played says so by an event of its own.
    if (element.paused) void element.play().catch(() => undefined)
    else element.pause()
  }
  function seek(seconds: number) {
    const next = Math.min(Math.max(0, seconds), duration)
    if (audio.current) audio.current.currentTime = next
    setTime(next)
    setTold(next)
  }
  function seekByKey(event: KeyboardEvent) {
    const step = STEPS[event.key]
    if (step) seek(shownTime + step)
    else if (event.key === ' ') toggle()
    else return
    event.preventDefault()
  }
  const readDuration = () => setOfElement(audio.current?.duration ?? 0)

  return (
    <div className="recording-audio-player">
      <audio
        ref={audio}
        src={address}
        preload="metadata"
        onLoadedMetadata={readDuration}
        onDurationChange={readDuration}
        onPlay={() => setIsPlaying(true)}
        onPause={({ currentTarget }) => {
          setIsPlaying(false)
          setTold(currentTarget.currentTime)
        }}
        onEnded={() => {
          setIsPlaying(false)
          readDuration()
        }}
        onTimeUpdate={({ currentTarget }) => {
          setTime(currentTarget.currentTime)
          if (document.activeElement !== slider.current) setTold(currentTarget.currentTime)
        }}
        onError={() => {
          forgetAudioServer(meetings)
          setHasFailed(true)
        }}
      />
      <IconButton
        variant="borderless"
        size="sm"
        aria-label={isPlaying ? 'Pause recording' : 'Play recording'}
        title={isPlaying ? 'Pause' : 'Play'}
        onClick={toggle}
      >
        {isPlaying ? <Pause fill="currentColor" /> : <Play fill="currentColor" />}
      </IconButton>
      <time>{formatTime(shownTime || (duration ? 0 : time))}</time>
      <input
        ref={slider}
        type="range"
        aria-label="Seek"
        aria-valuetext={`${formatTime(told)} of ${formatTime(duration)}`}
        min={0}
        max={duration || 1}
        step={0.1}
        value={Math.min(told, duration)}
        disabled={duration === 0}
        style={{ '--played': duration ? shownTime / duration : 0 }}
        // A press on the place from before would change nothing.
        onPointerDown={() => setTold(time)}
        onChange={({ target }) => seek(Number(target.value))}
        onKeyDown={seekByKey}
      />
      <time>{formatTime(duration)}</time>
    </div>
  )
}

type AudioBridge = Pick<LoomwellBridge['meetings'], 'getAudioServer'>

const servers = new WeakMap<AudioBridge, Promise<RecordingServerInfo>>()

/** The next player asks again: after a failure the server has another address. */
const forgetAudioServer = (meetings: AudioBridge) => void servers.delete(meetings)

/** The server stays the same as long as it works. One that did not answer is asked again. */
function audioServer(meetings: AudioBridge): Promise<RecordingServerInfo> {
  const known = servers.get(meetings)
  if (known) return known
  const asked = meetings.getAudioServer()
  servers.set(meetings, asked)
  asked.catch(() => servers.delete(meetings))
  return asked
}

async function recordingAudioUrl(
  meetings: AudioBridge,
  recordingId: string,
  channel: AudioChannel,
): Promise<string> {
  const { port, token } = await audioServer(meetings)
  const path = [recordingId, channel].map(encodeURIComponent).join('/')
  return `http://127.0.0.1:${port}/recordings/${path}?token=${token}`
}
