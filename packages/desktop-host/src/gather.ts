/** What never ends would take all memory, and every window with it. */
const MAX_BYTES = 32 * 1024 ** 2

/** Null when there is more of it than any picture or feed has. */
export async function gather(pieces: AsyncIterable<Uint8Array>): Promise<Buffer | null> {
  const gathered: Uint8Array[] = []
  let size = 0
  for await (const piece of pieces) {
    size += piece.length
    if (size > MAX_BYTES) return null
    gathered.push(piece)
  }
  return Buffer.concat(gathered)
}
