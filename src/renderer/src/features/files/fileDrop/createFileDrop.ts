/*
 * Takes one batch at a time through reading, sending and following, and keeps the state in a store
 * that outlives renders. Upload works on whatever select and classify stored last, and progress
 * doubles as the lock against a second upload. Every upload gets a signal that ends the following
 * of the batch before it. Leaving the page ends the following too, but a request on its way is
 * finished and its problems go to a toast.
 */
import { latest } from '@shared/async/latest'
import { uniqueId } from '@shared/ids/uniqueId'
import { sleep } from '@shared/time/clock'
import { createStore } from 'zustand/vanilla'
import { toast } from '@renderer/kit/toasts/toastStore'
import type { Classification } from '@renderer/services/loomwell/classification'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { type FileBridge, onUploadProgress } from '@renderer/services/loomwell/uploads/desktopFiles'
import {
  createUploadClient,
  type FileDropBatch,
} from '@renderer/services/loomwell/uploads/uploadClient'
import { createIntentKeys } from '@renderer/services/saving/intentKeys'
import type { Connection } from '@renderer/services/session/connection'
import {
  type FileSelection,
  MAX_BATCH_BYTES,
  selectFiles,
  type SkippedFile,
  skippedLabel,
} from './fileSelection'
import { readFiles } from './readFiles'

const POLL_MS = 1400
/**
 * Any other status, even an unknown one, keeps the polling going.
 */
const ENDED = ['completed', 'partial_failed', 'failed']

/** How far an upload is: its files are read, then sent. */
export type UploadProgress =
  | { readonly step: 'reading'; readonly completed: number; readonly total: number }
  /** Only the program can tell how much has been sent. */
  | { readonly step: 'sending'; readonly percent: number | null }

export interface FileDropState {
  readonly selection: FileSelection
  readonly classification: Classification
  /** Null while nothing is being uploaded. */
  readonly progress: UploadProgress | null
  readonly unreadable: readonly SkippedFile[]
  readonly batch: FileDropBatch | null
  readonly error: string
}

/** Takes files from the disk to the personal raw folder, and follows them until they are filed there. */
export function createFileDrop({ session, transport, clock }: Connection, bridge?: FileBridge) {
  const store = createStore<FileDropState>()(() => ({
    selection: selectFiles([]),
    classification: 'internal',
    progress: null,
    unreadable: [],
    batch: null,
    error: '',
  }))
  const client = createUploadClient(transport)
  const keys = createIntentKeys()
  const followings = latest()
  // The upload whose progress events count. Null between uploads, so that late events are ignored.
  let sendingId: string | null = null
  let isLeft = false

  async function follow({ batch_id: batchId, status }: FileDropBatch, signal: AbortSignal) {
    while (!ENDED.includes(status)) {
      await sleep(clock, POLL_MS, signal)
      const batch = await client.getFileDropStatus(batchId)
      // The request does not get the signal, so its answer may come after the following has ended.
      // Throwing here keeps an old batch from replacing a newer one in the store.
      signal.throwIfAborted()
      store.setState({ batch })
      status = batch.status
    }
  }

  /** Ends with why nothing was sent; empty when the deployment has the files. */
  async function send(signal: AbortSignal): Promise<string> {
    const { selection, classification } = store.getState()
    const { files } = selection
    const showRead = (completed: number) =>
      store.setState({ progress: { step: 'reading', completed, total: files.length } })
    // Runs before the first await, so a second call of upload right after the first already finds
    // progress set and returns.
    showRead(0)
    const { uploads, skipped } = await readFiles(files, showRead)
    store.setState({ unreadable: skipped, progress: { step: 'sending', percent: null } })
    if (uploads.length === 0) return 'None of the selected files could be uploaded.'
    // The selection was limited by the sizes the files reported. What counts now is the bytes
    // actually read, which differ if a file has grown since.
    if (uploads.reduce((sum, { bytes }) => sum + bytes.length, 0) > MAX_BATCH_BYTES) {
      return "This batch turned out to be larger than this route's limit once its files were read. Remove a file and try again."
    }
    const uploadId = uniqueId()
    sendingId = uploadId
    const request = { scope: 'private', destinationPath: '~/raw', classification } as const
    // Name, size and time of change stand for the contents. Together with the request they
    // describe the intent, so a retry of the same files matches the earlier attempt, while another
    // classification does not.
    const contents = files.map(({ name, size, lastModified }) => [name, size, lastModified])
    const batch = await keys.send(JSON.stringify([request, contents]), (idempotencyKey) =>
      client.createFileDrop({ ...request, files: uploads, idempotencyKey, uploadId }),
    )
    // The deployment has the files, so this is no error, but nobody is left to follow the batch.
    if (signal.aborted) return ''
    store.setState({ batch })
    // Not awaited, because upload ends with the handover and the polling goes on by itself. An
    // abort also ends up in this catch and is no failure to show.
    void follow(batch, signal).catch((failure: unknown) => {
      if (!signal.aborted) store.setState({ error: formatLoomwellError(failure) })
    })
    return ''
  }

  /** Whoever has left the page meanwhile must not take the files for stored. */
  function showOutcome(error: string) {
    store.setState({ error })
    if (!isLeft || session.signal.aborted) return
    const { unreadable } = store.getState()
    const names = unreadable.map(({ name }) => `"${name}"`).join(', ')
    // A reason that stopped the whole batch goes before the skipped files. If One.md was sent and
    // Gone.md could not be read, the error is empty and the toast says: File Drop: 1 file skipped:
    // "Gone.md".
    const problem = error || (names && `${skippedLabel(unreadable)}: ${names}`)
    if (problem) toast.error(`File Drop: ${problem}`)
  }

  return {
    store,
    select(files: readonly File[]) {
      // A new choice is a new intent, even if it consists of the same files.
      keys.settle()
      store.setState({ selection: selectFiles(files), unreadable: [], error: '' })
    },
    classify: (classification: Classification) => store.setState({ classification }),

    async upload() {
      const { selection, progress } = store.getState()
      if (progress) return
      if (selection.files.length === 0) {
        return store.setState({ error: 'Choose at least one file.' })
      }
      const signal = followings(session.signal)
      store.setState({ batch: null, unreadable: [], error: '' })
      showOutcome(await send(signal).catch(formatLoomwellError))
      // Cleared along with progress. A late event that still matched would set progress again, and
      // upload would then refuse to start.
      sendingId = null
      store.setState({ progress: null })
    },

    /** Listens to how far uploads are. Returns a function that ends everything but what is being sent. */
    start() {
      isLeft = false
      const unsubscribe = onUploadProgress(bridge, ({ uploadId, bytesSent, totalBytes }) => {
        if (uploadId !== sendingId) return
        // 512 of 2048 bytes give 25. A total of 0 gives 0 instead of a division by zero, and the
        // cap holds if more is counted as sent than the total.
        const percent =
          totalBytes > 0 ? Math.min(100, Math.round((bytesSent * 100) / totalBytes)) : 0
        store.setState({ progress: { step: 'sending', percent } })
      })
      return () => {
        isLeft = true
        unsubscribe()
        followings.abort()
      }
    },
  }
}

export type FileDropController = ReturnType<typeof createFileDrop>
