import { Button } from '@mantine/core'
import { IconExternalLink } from '@tabler/icons-react'
import { platform } from '../../../platform/desktop/platform'
import { ChineseText } from '../../render/components/chinese-text'

/** Leads to a page of the model service, in people's browser. */
export function OutsideButton({ page, ...text }: { page: string; translation: string; children: string }) {
  return (
    <Button variant="default" rightSection={<IconExternalLink size={15} />} onClick={() => platform.openLink(page)}>
      <ChineseText {...text} />
    </Button>
  )
}
