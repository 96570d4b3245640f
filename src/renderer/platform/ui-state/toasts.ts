import { type ToastAction, uiStore } from './ui-store'

/** The duration of a notice that holds the only copy of something: it goes when its button has done its work. */
export const UNTIL_USED = Number.POSITIVE_INFINITY

/** Notices at the window's corner, for code outside of screens. */
export const toastActions = {
  add: (content: string, duration?: number, action?: ToastAction) =>
    uiStore.getState().addToast(content, duration, action),
  remove: (id: string) => uiStore.getState().removeToast(id),
}
