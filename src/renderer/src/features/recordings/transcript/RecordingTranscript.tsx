import { memo, useEffect, useMemo, useState } from 'react'
import { MarkdownMessage } from '@renderer/features/markdown'
import { classNames } from '@renderer/kit/controls/classNames'
import { localValues } from '@renderer/kit/lib/storedValues'
import { parseTranscript, type TranscriptRow } from './parseTranscript'
import './RecordingTranscript.css'
import { SpeakerButton } from './SpeakerButton'
import type { SpeakerChoice } from './SpeakerMenu'
import { readSpeakers, speakerOf, writeSpeakers } from './speakers'

interface RecordingTranscriptProps {
  recordingId: string
  text: string
}

/** Reads like a play: when, who, what. Whoever goes on speaking isn't named again. */
export function RecordingTranscript({ recordingId, text }: RecordingTranscriptProps) {
  const rows = useMemo(() => parseTranscript(text), [text])
  if (rows.length === 0) return <MarkdownMessage text={text} />
  // Another text has other rows.
  return <TranscriptRows key={text} recordingId={recordingId} rows={rows} />
}

function TranscriptRows({ recordingId, rows }: { recordingId: string; rows: TranscriptRow[] }) {
  const [speakers, setSpeakers] = useState(() => readSpeakers(recordingId, rows, localValues))
  useEffect(() => writeSpeakers(recordingId, speakers, localValues), [recordingId, speakers])

  const spoken = rows.map((row) => speakerOf(row, speakers))
  return (
    <ol className="recording-transcript">
      {rows.map((row, place) => (
        <Row
          key={row.id}
          row={row}
          rows={rows}
          speaker={spoken[place] ?? { id: '', name: row.speaker }}
          isSame={spoken[place]?.id === spoken[place - 1]?.id}
          speakers={speakers}
          onChange={setSpeakers}
        />
      ))}
    </ol>
  )
}

interface RowProps extends SpeakerChoice {
  /** The row before is theirs, too. */
  isSame: boolean
}

const Row = memo(function Row({ row, isSame, ...button }: RowProps) {
  return (
    <li className={classNames(isSame && 'is-same')}>
      <time>
        <span className="visually-hidden">[</span>
        {row.timestamp.slice(1, -1)}
        <span className="visually-hidden">]</span>
      </time>
      <SpeakerButton row={row} {...button} />
      <p>{row.text}</p>
    </li>
  )
})
