/*
 * Draws what became of the files in a file drop: those the deployment is working on, and those
 * that were left out. Both components render only what they are given and keep no state.
 */
import { textOf, type JsonRecord } from '@shared/json/records'
import type { FileDropBatch } from '@renderer/services/loomwell/uploads/uploadClient'
import { type SkippedFile, skippedLabel } from './fileSelection'

/**
 * Makes a status readable: partial_failed becomes “partial failed”.
 */
const statusLabel = (status: string) => status.replace('_', ' ')

/** Deployments name these members in several ways. */
const firstText = (record: JsonRecord, ...names: string[]) =>
  names.map((name) => textOf(record[name])).find(Boolean)

/** How far the deployment is with a batch, and what became of each file. */
export const BatchStatus = ({ batch: { status, files } }: { batch: FileDropBatch }) => (
  <section className={`file-drop-batch ${status}`}>
    <h2 role="status">{statusLabel(status)}</h2>
    {files.length > 0 && (
      <ol>
        {files.map((file, at) => {
          const error = firstText(file, 'error', 'error_message')
          const fileStatus = textOf(file.status) ?? ''
          return (
            <li key={textOf(file.id) ?? at} className={fileStatus}>
              <span>{firstText(file, 'filename', 'original_filename', 'name') ?? 'File'}</span>
              <em>{statusLabel(fileStatus)}</em>
              {error && <p>{error}</p>}
            </li>
          )
        })}
      </ol>
    )}
  </section>
)

/**
 * Two skipped files can have the same name, so the position is the key. With no files the
 * expression is false, which React renders as nothing.
 */
export const SkippedFiles = ({ files }: { files: readonly SkippedFile[] }) =>
  files.length > 0 && (
    <section className="file-drop-batch failed">
      <h2>{skippedLabel(files)}</h2>
      <ol>
        {files.map(({ name, reason }, at) => (
          <li key={at}>
            <span>{name}</span>
            <p>{reason}</p>
          </li>
        ))}
      </ol>
    </section>
  )
