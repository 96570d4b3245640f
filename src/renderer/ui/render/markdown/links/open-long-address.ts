import { mayReadPage } from '../../../../agent/tools/approval/given-addresses'
import { translate } from '../../../../locales/translate'
import { platform } from '../../../../platform/desktop/platform'
import { openDialog } from '../../components/dialogs/dialogs'

/** In letters. Of a longer address the browser leaves out a part when it shows it at the edge of the window. */
const LONGEST_SEEN = 100

/** Whether a click may open more than people have seen: a text of others can have hidden there what the model knows. */
export const isLongAddress = (href: string, shown: string | null) => href.length > LONGEST_SEEN && shown !== href

/** People see the whole of it first, unless it is known where it comes from. */
export async function openLongAddress(href: string, sessionId: string): Promise<void> {
  const address = new URL(href).href // Strange letters stand in it as their codes.
  const isWanted =
    (await mayReadPage(sessionId, href)) ||
    (await openDialog('confirm', {
      title: translate('Open this page?'),
      message: `${translate('Its owner reads the whole address:')}\n\n${address}`,
      confirmText: translate('Open'),
    }))
  if (isWanted) await platform.openLink(address)
}
