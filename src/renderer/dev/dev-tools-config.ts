/** Opens the developers' pages in a release, too. */
export const FORCE_ENABLE_DEV_PAGES = false

/** Known when the page is built: whatever only these pages need is left out of other builds. */
export const areDevPagesEnabled = import.meta.env.MODE !== 'production' || FORCE_ENABLE_DEV_PAGES
