/** A deployment can answer without an end, and a few packed kilobytes become gigabytes. */
export class AnswerTooLongError extends Error {
  override readonly name = 'AnswerTooLongError'

  constructor() {
    super('The answer is too long.')
  }
}

/** Reads the body of an answer, and gives it up once it is longer than it may be. */
export async function readBytes(
  response: Response,
  maxBytes: number,
  onPiece = () => {},
): Promise<Uint8Array> {
  const reader = response.body?.getReader()
  if (!reader) return new Uint8Array()
  const pieces: Uint8Array[] = []
  let length = Number(response.headers.get('Content-Length'))
  if (length <= maxBytes) length = 0
  while (length <= maxBytes) {
    const { done, value } = await reader.read()
    if (done) return join(pieces, length)
    const piece: Uint8Array = value
    if (piece.length === 0) continue
    onPiece()
    length += piece.length
    pieces.push(piece)
  }
  await reader.cancel()
  throw new AnswerTooLongError()
}

/** Browsers decode a long text much faster as a whole than as it comes. */
export const readText = async (...answer: Parameters<typeof readBytes>): Promise<string> =>
  new TextDecoder().decode(await readBytes(...answer))

function join(pieces: Uint8Array[], length: number): Uint8Array {
  const bytes = new Uint8Array(length)
  let position = 0
  for (const piece of pieces) {
    bytes.set(piece, position)
    position += piece.length
  }
  return bytes
}
