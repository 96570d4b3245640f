import { translate } from '../../locales/translate'
import { type Toast, type ToastAction, uiStore } from './ui-store'

/** The duration of a notice that holds the only copy of something: it goes when its button has done its work. */
export const UNTIL_USED = Number.POSITIVE_INFINITY

export const NOTICE_DURATION = 3000

/** Notices at the window's corner, for code outside of screens. */
export const toastActions = {
  add: (content: string, duration?: number, action?: ToastAction) =>
    uiStore.getState().addToast(content, duration, action),
  change: (id: string, change: Pick<Toast, 'detail' | 'duration'>) => uiStore.getState().changeToast(id, change),
  remove: (id: string) => uiStore.getState().removeToast(id),
}

/** Where people can do something about it, the notice stays until they have. */
export const tellUnsaved = (action?: ToastAction) =>
  toastActions.add(translate('Your changes could not be saved.'), action && UNTIL_USED, action)

/** The dialog in which they wrote has closed, and their text is nowhere else. */
export const tellUnsavedText = (text: string) =>
  tellUnsaved({ label: translate('Copy'), onClick: () => navigator.clipboard.writeText(text) })
