/** What lies above what. A list opened in a dialog lies above it, a tooltip above both, a notice above everything. */
export const layers = {
  dialog: 2000,
  list: 2100,
  popover: 3000,
  tooltip: 3100,
  notice: 3200,
} as const
