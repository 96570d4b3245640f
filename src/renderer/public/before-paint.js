// Runs before anything is drawn: the first picture already has the right colours.
globalThis.parlane_release_date = '2026-09-30'
try {
  const theme = localStorage.getItem('initial-theme')
  if (theme === 'light' || theme === 'dark') {
    document.documentElement.dataset.theme = theme
    document.documentElement.dataset.mantineColorScheme = theme
  }
} catch {
  // Without storage the theme follows from the settings a moment later.
}
