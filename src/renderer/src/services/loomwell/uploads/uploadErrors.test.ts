/*
 * Pins down the exact sentences people read when a file is refused or fails, and the rules for
 * judging dropped images. The tables pair an input with its wording, so a changed text or a
 * changed order of checks shows up here.
 */
import { MAX_UPLOAD_BYTES } from '@shared/uploadLimits'
import { expect, it } from 'vitest'
import { LoomwellHttpError, parseLoomwellHttpError } from '../transport'
import { inferDocumentImageContentType, isDroppableDocumentImage } from './documentImages'
import {
  describeDocumentImageUploadError,
  describeOversizedFile,
  describeUnreadableFileError,
  describeUnsupportedAttachment,
  formatBytes,
  UNSUPPORTED_ATTACHMENT_MESSAGE,
} from './uploadErrors'

const GIB = 1024 ** 3

// The unit is chosen before rounding: one byte below a GiB is still written in MiB and rounds up
// to 1024. 1.25 GiB becomes 12.5 tenths, which round to 13.
it.each([
  [MAX_UPLOAD_BYTES, '150 MiB'],
  [1_572_864, '1.5 MiB'],
  [500, '0 MiB'],
  [GIB - 1, '1024 MiB'],
  [1.25 * GIB, '1.3 GiB'],
  [4 * GIB, '4 GiB'],
])('writes %d bytes as %s', (count, size) => {
  expect(formatBytes(count)).toBe(size)
})

// Both figures round to 150 MiB, so the sentence can look odd although the comparison is exact.
it('refuses a file from one byte above its limit', () => {
  expect(describeOversizedFile({ size: MAX_UPLOAD_BYTES })).toBeNull()
  expect(describeOversizedFile({ size: MAX_UPLOAD_BYTES + 1 })).toBe(
    'This file is 150 MiB — the limit is 150 MiB.',
  )
})

it.each([
  [
    ' Budget.XLS ',
    "Legacy Excel files (.xls) aren't supported — that format predates the ones Loomwell can read. Re-save it as .xlsx and upload again.",
  ],
  ['report.docx', UNSUPPORTED_ATTACHMENT_MESSAGE],
])('tells why %s cannot come along', (name, refusal) => {
  expect(describeUnsupportedAttachment(name)).toBe(refusal)
})

const MOVED =
  "This file couldn't be found — it may have been moved, renamed, or deleted. Re-select it and retry."
/**
 * The message is empty on purpose of the case: the name alone has to be enough.
 */
const missing = new DOMException('', 'NotFoundError')
const answered = (status: number, message = '') => new LoomwellHttpError(message, undefined, status)

it('knows a file that cannot be read from everything else', () => {
  expect(describeUnreadableFileError(missing)).toBe(MOVED)
  expect([new Error('boom'), 'boom', null].map(describeUnreadableFileError)).toEqual([
    null,
    null,
    null,
  ])
})

// The two 413s differ in their source: a stray HTML page does not get the sentence with the limit.
// A bare status works like httpStatus, and for 409 the answer's own message, trimmed, comes before
// the general sentence.
it.each([
  [missing, MOVED],
  [answered(413, 'x'), 'This image is too large — the limit is 150 MiB.'],
  [
    parseLoomwellHttpError('<h1>413 Request Entity Too Large</h1>', 413),
    "Couldn't attach this image: This is larger than the deployment accepts (413).",
  ],
  [{ status: 415 }, 'Only PNG, JPG, GIF, and WEBP images can be attached to a document.'],
  [answered(403), "This document is read-only or locked, so images can't be attached to it."],
  [
    answered(409),
    "This image couldn't be attached — a conflicting upload is still in progress. Try again.",
  ],
  [answered(409, ' Busy '), "Couldn't attach this image: Busy"],
  [answered(500, 'boom'), "Couldn't attach this image: boom"],
  [new TypeError('Failed to fetch'), "Couldn't attach this image: Server could not be reached"],
  ['boom', "Couldn't attach this image. Please try again."],
])('words %j for whoever wanted to attach an image', (failure, line) => {
  expect(describeDocumentImageUploadError(failure)).toBe(line)
})

// A type that is given decides alone: "image/jpg" is not in the list, so the file is refused
// despite its good suffix. The content type is inferred from the name in each case.
it.each([
  ['photo.JPG ', '', true, 'image/jpeg'],
  ['photo.jpg', 'image/jpg', false, 'image/jpeg'],
  ['photo.png', 'image/svg+xml', false, 'image/png'],
  ['photo.bmp', '', false, 'application/octet-stream'],
])('judges the dropped file %s of type "%s"', (name, type, isImage, contentType) => {
  expect(isDroppableDocumentImage({ name, type })).toBe(isImage)
  expect(inferDocumentImageContentType(name)).toBe(contentType)
})
