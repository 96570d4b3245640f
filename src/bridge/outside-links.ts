import type { Invoke } from '../shared/channels/channels'

/** The window shows one page: links to elsewhere open in the system's browser. */
export function sendLinksOutside(invoke: Invoke): void {
  const open = (url: string | URL) => {
    void invoke('openLink', new URL(url, location.href).href).catch(error => console.warn(error.message))
  }
  window.open = url => {
    if (url) open(url)
    return null
  }
  for (const event of ['click', 'auxclick'] as const) {
    addEventListener(event, click => {
      const link = click.composedPath().find(node => node instanceof HTMLAnchorElement)
      if (!link?.href || link.hasAttribute('download') || click.defaultPrevented || click.button === 2) return
      const another = click.button === 1 || click.ctrlKey || click.metaKey || click.shiftKey || link.target === '_blank'
      if (link.origin === location.origin && !another) return
      click.preventDefault()
      if (link.origin !== location.origin) open(link.href)
    })
  }
}

/** A file that is dropped beside its place would take the place of the page. */
export function refuseDroppedFiles(): void {
  for (const event of ['dragover', 'drop'] as const) {
    addEventListener(event, drop => {
      // Whoever takes files has prevented it already; dropped text goes where the browser puts it.
      if (drop.defaultPrevented || !drop.dataTransfer?.types.includes('Files')) return
      drop.preventDefault()
      drop.dataTransfer.dropEffect = 'none'
    })
  }
}
