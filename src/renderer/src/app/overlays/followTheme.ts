/** The theme that a person chose in a window; see `../theme.ts`, which would bring a whole framework along. */
const THEME_KEY = 'loomwell.theme'

/** Overlays have no switch of their own. */
export function followTheme() {
  const apply = (theme: string | null) => {
    document.documentElement.dataset.theme = theme === 'dark' ? 'dark' : 'light'
  }
  apply(localStorage.getItem(THEME_KEY))
  addEventListener('storage', ({ key, newValue }) => {
    if (key === THEME_KEY) apply(newValue)
  })
}
