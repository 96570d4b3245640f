/*
 * Draws a warning that Bash is missing, with one button for each of two pages on how to get it; a
 * click hands the address to the platform to open.
 */
import { Alert, Button } from '@mantine/core'
import { IconExternalLink, IconInfoCircle } from '@tabler/icons-react'
import { addresses } from '../../../../../shared/addresses'
import { useTranslate } from '../../../../locales/translate'
import { platform } from '../../../../platform/desktop/platform'

/** Windows comes without the program that runs the commands of models. */
export function BashNotAvailableNotice() {
  const t = useTranslate()
  // Pairs of label and address. The address is also the React key, so no two entries may share
  // one; as const keeps each pair a tuple, which lets the map below unpack it.
  const pages = [
    [t('Download Git Bash'), addresses.gitForWindowsPage],
    [t('How to install WSL2'), addresses.wslGuide],
  ] as const
  return (
    <Alert
      variant="light"
      color="parlane-warning"
      radius="md"
      icon={<IconInfoCircle />}
      title={t('Bash is not available on this Windows device.')}
    >
      {t(
        'Install Git Bash or enable WSL to run Bash code. You can continue using Node.js code execution without either.',
      )}
      <div className="mt-3 flex flex-wrap gap-2">
        {pages.map(([label, page]) => (
          <Button
            key={page}
            size="compact-sm"
            variant="default"
            rightSection={<IconExternalLink size={14} />}
            onClick={() => platform.openLink(page)}
          >
            {label}
          </Button>
        ))}
      </div>
    </Alert>
  )
}
