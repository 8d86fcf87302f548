import { useCallback, useEffect, useState } from 'react'
import { localValues } from '@renderer/kit/lib/storedValues'

export type ThemeMode = 'light' | 'dark'

const THEME_KEY = 'loomwell.theme'

const parseTheme = (value: unknown): ThemeMode => (value === 'dark' ? 'dark' : 'light')

/** The window's theme. `index.html` sets it before the first paint, unless a gateway forbids scripts in pages. */
export function useTheme() {
  const [themeMode, setThemeMode] = useState(() => parseTheme(localValues.readText(THEME_KEY)))
  useEffect(() => {
    document.documentElement.dataset.theme = themeMode
  }, [themeMode])

  // Somebody has chosen it in another window.
  useEffect(() => {
    const follow = ({ key, newValue }: StorageEvent) => {
      if (key === THEME_KEY) setThemeMode(parseTheme(newValue))
    }
    window.addEventListener('storage', follow)
    return () => window.removeEventListener('storage', follow)
  }, [])

  // Browsers copy colours along: other programs would show words from a dark page as light ones on a dark ground.
  useEffect(() => {
    if (themeMode === 'light') return
    const page = document.documentElement
    function copyFromLightPage({ defaultPrevented }: ClipboardEvent) {
      if (defaultPrevented) return
      page.dataset.theme = 'light'
      // Before anybody can see it.
      requestAnimationFrame(() => (page.dataset.theme = themeMode))
    }
    window.addEventListener('copy', copyFromLightPage)
    return () => window.removeEventListener('copy', copyFromLightPage)
  }, [themeMode])

  const toggleTheme = useCallback(() => {
    const next = themeMode === 'dark' ? 'light' : 'dark'
    localValues.writeText(THEME_KEY, next)
    setThemeMode(next)
  }, [themeMode])
  return { themeMode, toggleTheme }
}
