import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { flag, wholeNumber } from '@shared/json/checks'
import { writeWholeFile } from '../../files/jsonFile'
import type { RecordingFolders } from '../recordings/folders'
import { isRecordingId, requireRecordingId } from '../recordings/recordingId'
import { parseTitle } from '../recordings/title'
import type { RemoteAttempt } from './requests'

const isIndex = wholeNumber()
/** "- [ ] Call Ines" */
const ACTION_POINT = /^(\s*(?:[-*]\s*)?\[)[ xX](\]\s+\S.*)$/

/** What a summary leaves in the folder of its recording. */
export interface SummaryFiles {
  hasSummary(id: string): boolean
  /** Null when there is none. */
  readSummary(id: unknown): string | null
  readActionPoints(id: unknown): string | null
  save(id: string, summary: string, remote: RemoteAttempt): void
  /** Returns the new action points. */
  checkActionPoint(id: unknown, index: unknown, isDone: unknown): string
}

export function createSummaryFiles(folders: RecordingFolders): SummaryFiles {
  const summaryPath = (id: string) => join(folders.pathOf(id), 'summary.md')
  const actionPointsPath = (id: string) => join(folders.pathOf(id), 'action-points.md')

  function read(id: unknown, pathOf: (id: string) => string): string | null {
    if (!isRecordingId(id)) return null
    try {
      return readFileSync(pathOf(id), 'utf8')
    } catch {
      return null
    }
  }

  function saveActionPoints(id: string, text: string): string {
    const points = text.trim()
    if (points) writeWholeFile(actionPointsPath(id), points)
    else rmSync(actionPointsPath(id), { force: true })
    return points
  }

  /** Keeps a person's own title. A title that is not valid must not cost the summary. */
  function saveTitle(id: string, proposed: string) {
    const metadata = folders.read(id)
    if (!metadata || metadata.titleEditedByUser) return
    let title
    try {
      title = parseTitle(proposed)
    } catch {
      return
    }
    folders.write({ ...metadata, title })
  }

  return {
    hasSummary: (id) => existsSync(summaryPath(id)),
    readSummary: (id) => read(id, summaryPath),
    readActionPoints: (id) => read(id, actionPointsPath),
    save(id, summary, { actionPoints = '', title }) {
      writeWholeFile(summaryPath(id), summary)
      saveActionPoints(id, actionPoints)
      if (title !== undefined) saveTitle(id, title)
    },

    checkActionPoint(id, index, isDone) {
      if (!isIndex(index) || !flag(isDone)) {
        throw new Error('Invalid Recording Action Point update.')
      }
      const recordingId = requireRecordingId(id)
      const text = read(recordingId, actionPointsPath)
      if (!text) throw new Error('This Recording has no Action Points.')
      const lines = text.split(/\r?\n/)
      const points = lines.flatMap((line, at) => (ACTION_POINT.test(line) ? [at] : []))
      const at = points[index]
      const line = at === undefined ? undefined : lines[at]
      if (at === undefined || line === undefined) {
        throw new Error('Recording Action Point was not found.')
      }
      lines[at] = line.replace(ACTION_POINT, `$1${isDone ? 'x' : ' '}$2`)
      return saveActionPoints(recordingId, lines.join(text.includes('\r\n') ? '\r\n' : '\n'))
    },
  }
}
