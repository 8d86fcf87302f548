declare global {
  // Modules that Node.js runs in tests import this one, and their types know no display.
  function requestAnimationFrame(run: () => void): number
  function cancelAnimationFrame(handle: number): void
}

/** Runs with the next frame; a window that nobody sees has none. Returns a function that cancels it. */
export function nextFrame(run: () => void): () => void {
  const handle = requestAnimationFrame(run)
  return () => cancelAnimationFrame(handle)
}

/** For whoever is given a display: in tests a clock stands in for it. */
export type NextFrame = typeof nextFrame

/** Resolves when what has just been drawn can be seen. */
export async function painted(): Promise<void> {
  await new Promise<void>(nextFrame)
  await new Promise<void>(nextFrame)
}
