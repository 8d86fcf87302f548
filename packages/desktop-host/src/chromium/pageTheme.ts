import { readFileSync, writeFileSync } from 'node:fs'

export type Theme = 'light' | 'dark'

/** Whether the program's pages are light or dark, whatever the system prefers. */
export interface PageTheme {
  current(): Theme
  /** Takes the colour behind a page, as the browser computes it. */
  remember(colour: unknown): void
}

const COMPUTED_COLOUR = /^rgb\((\d+), (\d+), (\d+)\)$/
const MIDDLE_GREY = 128

/** It outlives the program in a file: the first window of the next start opens in it. */
export function createPageTheme(file: () => string): PageTheme {
  let known: Theme | null = null

  function current() {
    known ??= readTheme(file())
    return known
  }

  return {
    current,
    remember(colour) {
      const [, ...channels] = COMPUTED_COLOUR.exec(String(colour)) ?? []
      if (channels.length === 0) return
      const isDark = channels.every((channel) => Number(channel) < MIDDLE_GREY)
      const theme = isDark ? 'dark' : 'light'
      if (theme === current()) return
      known = theme
      writeFileSync(file(), theme)
    },
  }
}

function readTheme(file: string): Theme {
  try {
    return readFileSync(file, 'utf8') === 'dark' ? 'dark' : 'light'
  } catch {
    // No page was ever dark.
    return 'light'
  }
}
