/** Runs with the next frame of the display; a window that nobody sees has none. Answers what cancels it. */
export function nextFrame(run: () => void): () => void {
  const handle = requestAnimationFrame(run)
  return () => cancelAnimationFrame(handle)
}
