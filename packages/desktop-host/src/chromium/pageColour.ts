import { readFileSync, writeFileSync } from 'node:fs'

/** The colour behind the program's pages. A new window has it before its page comes, so nothing flashes. */
export interface PageColour {
  current(): string
  /** Dialogs follow the theme of the pages, not the one of the system. */
  scheme(): 'light' | 'dark'
  remember(colour: unknown): void
}

const COMPUTED_COLOUR = /^rgb\((\d+), (\d+), (\d+)\)$/
const MIDDLE_GREY = 128

/** It outlives the program in a file: the first window of the next start opens in it. */
export function createPageColour(file: () => string): PageColour {
  let known: string | null = null

  function current() {
    known ??= readColour(file())
    return known
  }

  return {
    current,
    scheme() {
      const [, ...channels] = COMPUTED_COLOUR.exec(current()) ?? []
      return channels.every((channel) => Number(channel) < MIDDLE_GREY) ? 'dark' : 'light'
    },
    remember(colour) {
      if (typeof colour !== 'string' || !COMPUTED_COLOUR.test(colour) || colour === current())
        return
      known = colour
      writeFileSync(file(), colour)
    },
  }
}

function readColour(file: string): string {
  try {
    const colour = readFileSync(file, 'utf8')
    if (COMPUTED_COLOUR.test(colour)) return colour
  } catch {
    // No page was ever shown.
  }
  return 'rgb(255, 255, 255)'
}
