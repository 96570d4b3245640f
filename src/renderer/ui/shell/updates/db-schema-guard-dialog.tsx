/*
 * Puts one modal over the page, which people can't dismiss, for as long as the guard store names a
 * database in trouble. useNotice turns the names in that store into a title, a text and perhaps a
 * button, and the dialog only draws what it gets. While no name is set the modal stays closed.
 */
import { Button, Text } from '@mantine/core'
import { useTranslate } from '../../../locales/translate'
import { useDbSchemaGuardStore } from '../../../platform/databases/schema-guard'
import { useLanguage } from '../../../platform/settings/current-settings'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { UpdateAction } from './update-action'

/** Lies over everything while a database of the page can't be used as it is. Only its button leads on. */
export function DbSchemaGuardDialog() {
  const notice = useNotice()
  return (
    <AdaptiveModal
      opened={notice !== undefined}
      onClose={() => {}}
      onlyButtonsClose
      withCloseButton={false}
      title={notice?.title}
    >
      <Text c="parlane-secondary">{notice?.text}</Text>
      {notice?.action && <AdaptiveModal.Actions>{notice.action}</AdaptiveModal.Actions>}
    </AdaptiveModal>
  )
}

function useNotice() {
  const t = useTranslate()
  const language = useLanguage()
  const { schemaTooNewDbName, upgradeBlockedDbName, upgradedElsewhereDbName } = useDbSchemaGuardStore()
  // The order of the cases is their rank: a database that is too new comes before a blocked one,
  // as closing other windows wouldn't make it readable.
  if (schemaTooNewDbName !== null) {
    return {
      title: t('Your data was created by a newer version of Parlane'),
      text: t(
        'This version of Parlane cannot read data created by a newer version. Your data is safe — update Parlane to the latest version to continue.',
      ),
      action: <UpdateAction language={language} />,
    }
  }
  // Without an action the dialog leaves out its row of buttons.
  if (upgradeBlockedDbName !== null) {
    return {
      title: t('Waiting for other Parlane windows'),
      text: t('Close other Parlane windows or tabs to finish updating the local database.'),
    }
  }
  if (upgradedElsewhereDbName !== null) {
    return {
      title: t('Parlane was updated in another window'),
      text: t('Reload this page to continue.'),
      action: <Button onClick={() => location.reload()}>{t('Reload')}</Button>,
    }
  }
  return undefined
}
