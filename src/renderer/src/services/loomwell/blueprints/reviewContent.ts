/*
 * Turns a deployment's answer with the files of a package into texts and pictures that can be
 * shown, after checking each against the detail that the person selected. The package is compared
 * first, then each file by position, and `readFile` checks length, digest and type before it gives
 * anything out. The helpers report a failure as null, and `parseReviewContent` turns each null
 * into the same error.
 */
import { anything, having, listOf, text } from '@shared/json/checks'
import { sha256 } from '@shared/sha256'
import { admit, InvalidAnswerError } from '../invalidAnswer'
import type { BlueprintDetail, BlueprintFile } from './blueprintRecords'

/** The contents of a file, proved to be those that will be installed. */
export type ReviewedFile =
  | { path: string; kind: 'text'; text: string }
  | { path: string; kind: 'image'; imageUrl: string }

const MISMATCH = 'Blueprint review content did not match the selected package.'
const IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp']

/**
 * The descriptive fields may be anything here, because they are compared strictly with the detail
 * later. Only the contents must be text, as they get decoded.
 */
const areContents = having({
  blueprint_generation: text,
  package_sha256: text,
  files: listOf(
    having({
      path: anything,
      kind: anything,
      content_type: anything,
      size_bytes: anything,
      sha256: anything,
      content_base64: text,
    }),
  ),
})

/** Returns all files in the order of the package, or fails: whoever reviews them sees all or none. */
export async function parseReviewContent(
  answer: unknown,
  { blueprint_generation, package_sha256, files }: BlueprintDetail,
): Promise<ReviewedFile[]> {
  const contents = admit(answer, areContents, MISMATCH)
  // The number of files must agree too: the loop below follows the detail and would not notice
  // surplus files in the answer.
  const isSamePackage =
    contents.blueprint_generation === blueprint_generation &&
    contents.package_sha256 === package_sha256 &&
    contents.files.length === files.length
  if (!isSamePackage) throw new InvalidAnswerError(MISMATCH)

  const reviewed: ReviewedFile[] = []
  for (const [index, file] of files.entries()) {
    const content = contents.files[index]
    const isSameFile =
      content?.path === file.path &&
      content.kind === file.kind &&
      content.content_type === file.content_type &&
      content.size_bytes === file.size_bytes &&
      content.sha256 === file.sha256
    const checked = isSameFile ? await readFile(file, content.content_base64) : null
    if (!checked) throw new InvalidAnswerError(MISMATCH)
    reviewed.push(checked)
  }
  return reviewed
}

async function readFile(file: BlueprintFile, base64: string): Promise<ReviewedFile | null> {
  const { content_type, kind, path, size_bytes } = file
  // Base64 takes four characters for every three bytes begun, so 4 bytes need exactly 8. Checking
  // this first avoids decoding contents of the wrong size.
  if (base64.length !== Math.ceil(size_bytes / 3) * 4) return null
  const bytes = decodeBase64(base64)
  // Contents that could not be decoded give undefined here, which equals no size, so they are
  // refused before hashing.
  if (bytes?.length !== size_bytes || (await sha256(bytes)) !== file.sha256) return null
  if (kind === 'image') {
    if (!IMAGE_TYPES.includes(content_type)) return null
    return { path, kind, imageUrl: `data:${content_type};base64,${base64}` }
  }
  const content = content_type === 'text/markdown' ? decodeText(bytes) : null
  // Compared with null and not by truth, because an empty text is a valid file.
  return content === null ? null : { path, kind, text: content }
}

function decodeBase64(base64: string): Uint8Array<ArrayBuffer> | null {
  // The browser's own decoder overlooks blanks and missing padding.
  if (!/^[A-Za-z\d+/]*={0,2}$/.test(base64)) return null
  try {
    return Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))
  } catch {
    return null
  }
}

function decodeText(bytes: Uint8Array<ArrayBuffer>): string | null {
  try {
    // Without `fatal`, broken bytes would silently become replacement characters, and the person
    // would review something other than the file.
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return null
  }
}
