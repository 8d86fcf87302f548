/*
 * Turns files into upload payloads by reading their bytes, at most four at once. A failed read
 * becomes a result with a reason instead of a rejection, so one bad file doesn't end the batch;
 * readFiles then splits the results by whether they carry bytes or a reason.
 */
import type { UploadFilePayload } from '@shared/loomwellProtocol'
import {
  describeOversizedFile,
  describeUnreadableFileError,
} from '@renderer/services/loomwell/uploads/uploadErrors'
import { MAX_FILE_BYTES, type SkippedFile } from './fileSelection'

const READERS = 4

async function readFile(file: File): Promise<UploadFilePayload | SkippedFile> {
  const { name, type } = file
  if (!name.trim()) {
    return {
      name: '(unnamed file)',
      reason: "This file has no name and can't be uploaded.",
    }
  }
  const tooLarge = describeOversizedFile(file, MAX_FILE_BYTES)
  if (tooLarge) return { name, reason: tooLarge }
  try {
    const bytes = new Uint8Array(await file.arrayBuffer())
    return { name, contentType: type || 'application/octet-stream', bytes }
  } catch (failure) {
    const reason =
      describeUnreadableFileError(failure) ?? "This file couldn't be read. Please try again."
    return { name, reason }
  }
}

/** Reads a few files at a time. Those that cannot be read are told apart, in the order of the selection. */
export async function readFiles(files: readonly File[], onProgress: (completed: number) => void) {
  const results: (UploadFilePayload | SkippedFile)[] = []
  // The readers share this one iterator, so each file is taken by exactly one of them; an iterator
  // per reader would read every file four times.
  const waiting = files.entries()
  let completed = 0
  async function readNext() {
    for (const [at, file] of waiting) {
      // Storing by index keeps the order of the selection, whichever read ends first.
      results[at] = await readFile(file)
      onProgress(++completed)
    }
  }
  await Promise.all(Array.from({ length: READERS }, readNext))
  return {
    uploads: results.filter((result) => 'bytes' in result),
    skipped: results.filter((result) => 'reason' in result),
  }
}
