/** Runs when somebody closes the window, while there is one. Returns a function that cancels this. */
export function whenPageCloses(run: () => void): () => void {
  const { window } = globalThis
  window?.addEventListener('pagehide', run)
  return () => window?.removeEventListener('pagehide', run)
}

/** Runs when "Back" or "Forward" leads to the page again and the browser shows it as it was. */
export function whenPageReturns(run: () => void): void {
  globalThis.window?.addEventListener('pageshow', ({ persisted }) => persisted && run())
}
