/** Runs when somebody closes the window, while there is one. Returns a function that cancels this. */
export function whenPageCloses(run: () => void): () => void {
  const { window } = globalThis
  window?.addEventListener('pagehide', run)
  return () => window?.removeEventListener('pagehide', run)
}
