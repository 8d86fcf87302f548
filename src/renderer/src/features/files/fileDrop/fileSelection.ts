/*
 * Splits a selection of files into those that one upload batch takes and those that it doesn't, by
 * count and size alone. selectFiles looks at the first 25 files and sorts them into kept,
 * oversized and left out; noticeOf then puts the counts into one sentence. Oversized files carry
 * their own reason in the result, while files beyond a cap are told of in the notice alone.
 */
import { counted } from '@shared/text/counted'
import { describeOversizedFile } from '@renderer/services/loomwell/uploads/uploadErrors'

const MAX_FILES = 25
export const MAX_FILE_BYTES = 10 * 1024 ** 2
export const MAX_BATCH_BYTES = 50 * 1024 ** 2

/** A file that is not uploaded, and why. */
export interface SkippedFile {
  name: string
  reason: string
}

export interface FileSelection {
  files: readonly File[]
  oversized: readonly SkippedFile[]
  /** What people have to know of the files that are missing. */
  notice: string
}

const files = (count: number) => counted(count, 'file')
const were = (count: number) => (count === 1 ? 'was' : 'were')

export const skippedLabel = (skipped: readonly SkippedFile[]) => `${files(skipped.length)} skipped`

const NONE_ADDED = 'None of the selected files could be added — see the skipped list below for why.'

function noticeOf(kept: number, selected: number, leftOut: readonly File[]): string {
  // With 30 files selected this is 5; a selection below the cap gives 0, not a negative number.
  const dropped = Math.max(0, selected - MAX_FILES)
  if (dropped > 0 && leftOut.length > 0) {
    return `${kept} of ${selected} files were added — this batch is capped at 25 files and 50 MiB total.`
  }
  if (kept === 0) return selected > 0 ? NONE_ADDED : ''
  if (dropped > 0) {
    return `Only the first ${files(kept)} ${were(kept)} added (${dropped} more ${were(dropped)} skipped).`
  }
  if (leftOut.length === 0) return ''
  const names = leftOut.map(({ name }) => `"${name}"`).join(', ')
  return `${files(kept)} ${were(kept)} added — this batch is capped at 50 MiB total (${counted(leftOut.length, 'more file')} left out: ${names}).`
}

/** What of a selection one batch can hold, judged before anything is read. */
export function selectFiles(selected: readonly File[]): FileSelection {
  const kept: File[] = []
  const leftOut: File[] = []
  const oversized: SkippedFile[] = []
  let total = 0
  // A file that doesn't fit is passed over without ending the loop: after 48 MiB, one of 5 MiB is
  // left out and a later one of 2 MiB still goes in, as exactly 50 MiB is allowed.
  for (const file of selected.slice(0, MAX_FILES)) {
    const reason = describeOversizedFile(file, MAX_FILE_BYTES)
    if (reason) oversized.push({ name: file.name, reason })
    else if (total + file.size > MAX_BATCH_BYTES) leftOut.push(file)
    else {
      kept.push(file)
      total += file.size
    }
  }
  return { files: kept, oversized, notice: noticeOf(kept.length, selected.length, leftOut) }
}
