import { type ToastAction, uiStore } from './ui-store'

/** Notices at the window's corner, for code outside of screens. */
export const toastActions = {
  add: (content: string, duration?: number, action?: ToastAction) =>
    uiStore.getState().addToast(content, duration, action),
  remove: (id: string) => uiStore.getState().removeToast(id),
}
