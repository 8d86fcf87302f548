/*
 * Shows the upload form for a batch of text files and reports on its progress. The state lives in
 * the store of the controller from createFileDrop, and the form only reads it. Dropped and picked
 * files both go to drop.select, the label goes to drop.classify, and submitting calls drop.upload.
 * What the controller writes to its store then changes the button, the batch list and the
 * messages.
 */
import { Upload } from 'lucide-react'
import { type FormEvent, useMemo, useRef } from 'react'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { classNames } from '@renderer/kit/controls/classNames'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { Select } from '@renderer/kit/controls/Select'
import { useFileDrop } from '@renderer/kit/controls/useFileDrop'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { CLASSIFICATION_CHOICES } from '@renderer/services/loomwell/classification'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'
import { BatchStatus, SkippedFiles } from './BatchStatus'
import { createFileDrop, type UploadProgress } from './createFileDrop'
import './FileDropPage.css'

/**
 * This filters what the file picker offers; the drop handler passes its files on without
 * consulting it.
 */
const ACCEPTED = '.md,.markdown,.txt,.csv,text/markdown,text/plain,text/csv'

/**
 * Three files give “3 files selected”, a single one gives its name, and none gives the invitation.
 */
function selectionLabel(files: readonly File[]): string {
  if (files.length > 1) return `${files.length} files selected`
  return files[0]?.name ?? 'Drop files or choose from disk'
}

/**
 * Goes from “Upload” through “Reading 2 of 5” to “Uploading 40%”. The percentage is compared with
 * null because 0 is a real value and has to read “Uploading 0%”.
 */
function uploadLabel(progress: UploadProgress | null): string {
  if (!progress) return 'Upload'
  if (progress.step === 'reading') return `Reading ${progress.completed} of ${progress.total}`
  return progress.percent === null ? 'Uploading' : `Uploading ${progress.percent}%`
}

/** Hands a batch of files over, and tells what became of each. */
export function FileDropPage() {
  const connection = useConnection()
  // Without a connection nothing is rendered. The split lets the hooks of the form count on having
  // one.
  return connection && <FileDropForm connection={connection} />
}

function FileDropForm({ connection }: { connection: Connection }) {
  const { bridge } = usePlatform()
  // Kept between renders, since a new controller would start with an empty selection and know
  // nothing of a running upload.
  const drop = useMemo(() => createFileDrop(connection, bridge), [connection, bridge])
  useStarted(drop)
  const { selection, classification, progress, unreadable, batch, error } = useStore(drop.store)
  const input = useRef<HTMLInputElement>(null)
  const { isDragActive, dropHandlers } = useFileDrop(({ dataTransfer }) => {
    // Dragged text comes without files. Passing the empty list on would wipe the present
    // selection.
    if (dataTransfer.files.length > 0) drop.select(Array.from(dataTransfer.files))
  })

  function submit(event: FormEvent) {
    // Otherwise the browser would submit the form itself and load a page. The upload is not
    // awaited, because its outcome arrives through the store.
    event.preventDefault()
    void drop.upload()
  }

  return (
    <form className="file-drop" aria-label="File drop" onSubmit={submit}>
      <h1>File Drop</h1>
      <label
        className={classNames('file-drop-zone', isDragActive && 'file-drop-zone--active')}
        {...dropHandlers}
      >
        <Upload />
        <span>{selectionLabel(selection.files)}</span>
        <input
          ref={input}
          className="visually-hidden"
          type="file"
          multiple
          accept={ACCEPTED}
          onChange={({ target }) => {
            // Copied into an array before the input is cleared below, because clearing also
            // empties the input's own list. A picker closed without a choice leaves the selection
            // as it was.
            if (target.files?.length) drop.select(Array.from(target.files))
            // The same files can be chosen again.
            target.value = ''
          }}
        />
      </label>
      {selection.notice && (
        <FormMessage className="file-drop-banner" role="alert">
          {selection.notice}
        </FormMessage>
      )}
      <div className="file-drop-actions">
        <div className="file-drop-classification">
          Classification
          <Select
            aria-label="Classification for dropped files"
            options={CLASSIFICATION_CHOICES}
            value={classification}
            waiting={progress !== null}
            onChange={drop.classify}
          />
        </div>
        <Button size="md" onClick={() => input.current?.click()}>
          Choose files
        </Button>
        <Button
          type="submit"
          size="md"
          variant="primary"
          loading={progress !== null}
          disabled={selection.files.length === 0 && 'Choose files first.'}
        >
          {uploadLabel(progress)}
        </Button>
      </div>
      {batch && <BatchStatus batch={batch} />}
      <SkippedFiles files={[...selection.oversized, ...unreadable]} />
      {error && (
        <FormMessage className="file-drop-banner" role="alert">
          {error}
        </FormMessage>
      )}
    </form>
  )
}
