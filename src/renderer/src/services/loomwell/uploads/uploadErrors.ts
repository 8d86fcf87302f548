/*
 * Puts failures and refusals around uploads into sentences for people. Checks made before an
 * upload look at size and name; those made after one go from the most specific cause to the most
 * general, starting with whether the file could be read at all. Some describers return null to say
 * that the case is not theirs, which lets callers chain them with ??.
 */
import { isRecord, recordOf } from '@shared/json/records'
import { isStrayPage } from '@shared/loomwellProtocol'
import { MAX_UPLOAD_BYTES } from '@shared/uploadLimits'
import { failureMessage, ownWords, withServerErrorLabel } from '../transport'

/**
 * Matched at the end of the name, so "report.docx" does not count as ".doc" and the order of the
 * entries doesn't matter.
 */
const LEGACY_OFFICE_FORMATS = [
  { suffix: '.doc', app: 'Word', modern: '.docx' },
  { suffix: '.xls', app: 'Excel', modern: '.xlsx' },
  { suffix: '.ppt', app: 'PowerPoint', modern: '.pptx' },
]

export const UNSUPPORTED_ATTACHMENT_MESSAGE =
  'Supported file types include text files, images, Office files, and PDFs. Archives are rejected after upload with guidance.'

/**
 * Going through a number drops a trailing zero: 150 stays "150", and 1.25 becomes "1.3".
 */
const oneDecimal = (value: number) => String(Math.round(value * 10) / 10)

export function formatBytes(count: number): string {
  // Compared unrounded, so a count just below a GiB reads "1024 MiB".
  const gib = count / 1024 ** 3
  return gib >= 1 ? `${oneDecimal(gib)} GiB` : `${oneDecimal(count / 1024 ** 2)} MiB`
}

/** Null for a file that is not too large. */
export const describeOversizedFile = (
  { size }: Pick<File, 'size'>,
  limit = MAX_UPLOAD_BYTES,
): string | null =>
  size > limit ? `This file is ${formatBytes(size)} — the limit is ${formatBytes(limit)}.` : null

/** For a file whose name ends with nothing that a chat accepts. */
export function describeUnsupportedAttachment(filename: string): string {
  const name = filename.trim().toLowerCase()
  const legacy = LEGACY_OFFICE_FORMATS.find(({ suffix }) => name.endsWith(suffix))
  if (!legacy) return UNSUPPORTED_ATTACHMENT_MESSAGE
  const { app, suffix, modern } = legacy
  return `Legacy ${app} files (${suffix}) aren't supported — that format predates the ones Loomwell can read. Re-save it as ${modern} and upload again.`
}

/** By the names of the failures that reading a picked file raises. */
const UNREADABLE = new Map([
  [
    'NotReadableError',
    "This file couldn't be read. If it's stored in a cloud drive (OneDrive, iCloud, SharePoint), make it available offline, then retry.",
  ],
  [
    'NotFoundError',
    "This file couldn't be found — it may have been moved, renamed, or deleted. Re-select it and retry.",
  ],
  [
    'SecurityError',
    "This file couldn't be accessed due to a permissions restriction. Re-select it and retry.",
  ],
])

/** Null when something else failed than reading the file. */
export const describeUnreadableFileError = (failure: unknown): string | null =>
  UNREADABLE.get(isRecord(failure) ? String(failure.name) : '') ?? null

/** What a chip says when its file did not arrive. */
export function describeUploadFailure(failure: unknown): string {
  // The file's own trouble comes first, because its sentence tells people what to do; the
  // failure's words serve for the rest.
  const reason = describeUnreadableFileError(failure) ?? ownWords(failure)
  return reason ? withServerErrorLabel(reason) : 'Server Error.'
}

/**
 * Keyed by unknown so that a status can be looked up unchecked. Only numbers match: the text "413"
 * finds nothing.
 */
const IMAGE_REFUSALS = new Map<unknown, string>([
  [413, `This image is too large — the limit is ${formatBytes(MAX_UPLOAD_BYTES)}.`],
  [415, 'Only PNG, JPG, GIF, and WEBP images can be attached to a document.'],
  [403, "This document is read-only or locked, so images can't be attached to it."],
])

export function describeDocumentImageUploadError(failure: unknown): string {
  // recordOf lets failures that are no records, such as a thrown string, pass through here with
  // both fields undefined.
  const { httpStatus, status } = recordOf(failure)
  // Only null or undefined gives way to status; an httpStatus of 0 stays and matches no refusal.
  const answered = httpStatus ?? status
  // A gateway may take less than the deployment, and doesn't say how much.
  const refusal =
    describeUnreadableFileError(failure) ??
    (isStrayPage(failure) ? undefined : IMAGE_REFUSALS.get(answered))
  if (refusal) return refusal
  // A thrown string gives false and an empty message gives '', so both go on to the general
  // sentences.
  const reason = isRecord(failure) && failureMessage(failure, '')
  if (reason) return `Couldn't attach this image: ${reason}`
  // Reached only without a message; a 409 that brings one has been worded with it above.
  return answered === 409
    ? "This image couldn't be attached — a conflicting upload is still in progress. Try again."
    : "Couldn't attach this image. Please try again."
}
