/*
 * Puts the server form into a dialog and decides when that may close. The form reports edits,
 * which are remembered in a ref; leaving asks first if there are some, while saving and deleting
 * store their change and close without that question. Closing settles the promise of the dialog
 * and hides it, and it is removed only when its transition has ended.
 */
import { useModal } from '@ebay/nice-modal-react'
import { useRef } from 'react'
import type { MCPServerConfig } from '../../../../shared/settings/settings'
import { deleteServer, saveServer } from '../../../agent/mcp/own-servers'
import { useTranslate } from '../../../locales/translate'
import { toastActions } from '../../../platform/ui-state/toasts'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { confirmDiscard } from '../../render/components/dialogs/confirm-discard'
import { openDialog, removeDialog } from '../../render/components/dialogs/dialogs'
import { createFreshDialog } from '../../render/components/dialogs/fresh-dialog'
import { ConfigForm } from './config-form'

export interface ConfigModalProperties {
  mode: 'add' | 'edit'
  server: MCPServerConfig
  /** Somebody else has filled it in: a web page, a mail. */
  isFromLink?: boolean
}

/** Adds or changes one MCP server of the user. */
export const ConfigModal = createFreshDialog(({ mode, server, isFromLink }: ConfigModalProperties) => {
  const t = useTranslate()
  const modal = useModal()
  // A ref, since nothing drawn depends on it and an edit need not render the dialog again.
  const isEdited = useRef(false)
  const close = () => {
    // Cleared first, so that another attempt to leave during the closing transition does not ask
    // about edits already settled.
    isEdited.current = false
    modal.resolve()
    void modal.hide()
  }
  const leave = async () => {
    if (!isEdited.current || (await confirmDiscard())) close()
  }
  const remove = async () => {
    const question = {
      message: t('Are you sure you want to delete this server?'),
      confirmText: t('Delete'),
      danger: true,
    }
    // A "no" leaves the form open with its edits. After a "yes" those edits go without a second
    // question, as close does not ask.
    if (!(await openDialog('confirm', question))) return
    deleteServer(server.id)
    close()
  }
  return (
    <AdaptiveModal
      opened={modal.visible}
      onClose={leave}
      onExitTransitionEnd={() => removeDialog(modal)}
      size="lg"
      title={mode === 'add' ? t('Add MCP Server') : t('Edit MCP Server')}
    >
      <ConfigForm
        mode={mode}
        server={server}
        isFromLink={isFromLink}
        onEdit={() => {
          isEdited.current = true
        }}
        onSave={(saved, signIn) => {
          saveServer(saved, signIn)
          if (mode === 'add') toastActions.add(t('MCP server added'))
          close()
        }}
        onDelete={remove}
      />
    </AdaptiveModal>
  )
})
