import { memo, useEffect, useMemo, useState } from 'react'
import { MarkdownMessage } from '@renderer/features/markdown'
import { classNames } from '@renderer/kit/controls/classNames'
import { localValues } from '@renderer/kit/lib/storedValues'
import { parseTranscript, type TranscriptRow } from './parseTranscript'
import './RecordingTranscript.css'
import { SpeakerButton } from './SpeakerButton'
import { type SpokenRow, TranscriptSpeakers } from './SpeakerMenu'
import { readSpeakers, speakerOf, writeSpeakers } from './speakers'

interface RecordingTranscriptProps {
  recordingId: string
  text: string
}

/** When, who, what. A speaker is named once, not in each of their rows. */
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
    <TranscriptSpeakers value={{ rows, speakers, onChange: setSpeakers }}>
      <ol className="recording-transcript">
        {rows.map((row, place) => (
          <Row
            key={row.id}
            row={row}
            speaker={spoken[place] ?? { id: '', name: row.speaker }}
            isSame={spoken[place]?.id === spoken[place - 1]?.id}
          />
        ))}
      </ol>
    </TranscriptSpeakers>
  )
}

interface RowProps extends SpokenRow {
  /** The same person has spoken the row before. */
  isSame: boolean
}

/** Two hours of talk are thousands of rows: a change draws only the rows that it concerns. */
const Row = memo(function Row({ row, speaker, isSame }: RowProps) {
  return (
    <li className={classNames(isSame && 'is-same')}>
      <time>
        <span className="visually-hidden">[</span>
        {row.timestamp.slice(1, -1)}
        <span className="visually-hidden">]</span>
      </time>
      <SpeakerButton row={row} speaker={speaker} />
      <p>{row.text}</p>
    </li>
  )
})
