import { useCallback, useState } from 'react'
import { localValues } from '@renderer/lib/storedValues'

export type ThemeMode = 'light' | 'dark'

const THEME_KEY = 'loomwell.theme'

const parseTheme = (value: unknown): ThemeMode => (value === 'dark' ? 'dark' : 'light')

/** The window's theme. The page has it already from the start: `theme.js` sets it before the first paint. */
export function useTheme() {
  const [themeMode, setThemeMode] = useState(() =>
    parseTheme(document.documentElement.dataset.theme),
  )
  const toggleTheme = useCallback(() => {
    const next = themeMode === 'dark' ? 'light' : 'dark'
    document.documentElement.dataset.theme = next
    localValues.writeText(THEME_KEY, next)
    setThemeMode(next)
  }, [themeMode])
  return { themeMode, toggleTheme }
}
