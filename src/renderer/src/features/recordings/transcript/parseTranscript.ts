export interface TranscriptRow {
  /** Stays the same as long as the transcript does. */
  id: string
  /** "[00:01:16]" */
  timestamp: string
  /** Who spoke, as the transcript has it. */
  speaker: string
  text: string
}

const ROW = /^\s*(\[[^\]]+\])\s*([^:]+):\s*(.*)$/

/** What was said, when and by whom. A line without a speaker belongs to the row before it. */
export function parseTranscript(text: string): TranscriptRow[] {
  const begun: Omit<TranscriptRow, 'id'>[] = []
  for (const line of text.split(/\r\n|\r|\n/)) {
    const [, timestamp, speaker = '', words = ''] = ROW.exec(line) ?? []
    const last = begun.at(-1)
    if (timestamp) begun.push({ timestamp, speaker: speaker.trim(), text: words.trim() })
    else if (last && line.trim()) last.text = `${last.text}\n${line.trim()}`.trim()
  }
  return begun
    .filter((row) => row.text)
    .map((row, place) => ({ ...row, id: `${row.timestamp}-${place}` }))
}
