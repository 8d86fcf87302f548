import { stringify } from 'yaml'

/** What a webhook has brought. The text is shown where it is used; the whole of it is kept as a file for a while. */
export interface RunInput {
  text: string
  name: 'input.yaml' | 'input.txt'
  file: Buffer
  /** Set to let the file go before its time. */
  expires_at: string | null
}

const MAX_INPUT_BYTES = 32 * 1024

/** Whether a webhook may bring a text. */
export const isWorkflowInput = (text: string): boolean =>
  text.trim() !== '' && !text.includes('\0') && Buffer.byteLength(text) <= MAX_INPUT_BYTES

function recordIn(text: string): unknown {
  try {
    const value: unknown = JSON.parse(text)
    return typeof value === 'object' ? value : null
  } catch {
    return null
  }
}

export function runInput(text: string): RunInput {
  const record = recordIn(text)
  const file = record ? stringify(record, { lineWidth: 0 }) : text
  return {
    text,
    name: record ? 'input.yaml' : 'input.txt',
    file: Buffer.from(file),
    expires_at: null,
  }
}

const isInsideCharacter = (byte: number | undefined) => byte !== undefined && (byte & 0xc0) === 0x80

/** At most so many bytes from an offset on. No character is cut: one that is wider than a page makes a page. */
export function pageOfFile(file: Buffer, offset: number, limit: number): Buffer {
  let end = Math.min(offset + limit, file.length)
  while (isInsideCharacter(file[end])) end -= 1
  if (end <= offset) end = offset + 1
  while (isInsideCharacter(file[end])) end += 1
  return file.subarray(offset, end)
}
