import type { UploadProgressEvent } from '@shared/bridge'
import type { Clock } from '@shared/time/clock'
import { randomBytes } from 'node:crypto'

/** What the caller of an upload may choose. */
export interface UploadOptions {
  /** Names the upload in its progress events. */
  uploadId?: string
  onProgress?: (event: UploadProgressEvent) => void
  stallTimeoutMs?: number
  maxMs?: number
  clock?: Clock
}

const generateUploadId = (): string => `upload-${randomBytes(8).toString('hex')}`

/** Reports one upload, all its attempts under the same id. */
export function createProgressReport(
  totalBytes: number,
  { uploadId = generateUploadId(), onProgress }: UploadOptions,
) {
  const report = (bytesSent: number, phase: UploadProgressEvent['phase']) =>
    onProgress?.({ uploadId, bytesSent, totalBytes, phase })
  return {
    sent: (bytesSent: number) =>
      report(bytesSent, bytesSent > 0 && bytesSent === totalBytes ? 'waiting' : 'uploading'),
    waiting: () => report(totalBytes, 'waiting'),
    done: () => report(totalBytes, 'done'),
  }
}
