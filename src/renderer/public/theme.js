// Runs before the page is painted, so that nobody sees the other theme first. See src/shell/theme.ts.
;(() => {
  let theme = null
  try {
    theme = localStorage.getItem('loomwell.theme')
  } catch {
    // A browser that keeps nothing shows the light theme.
  }
  document.documentElement.dataset.theme = theme === 'dark' ? 'dark' : 'light'
})()
