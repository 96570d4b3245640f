/*
 * Turns the first mention of the support address in an error text into a button that starts a mail
 * to it, and shows a text without that address unchanged.
 */
import { Anchor } from '@mantine/core'
import { addresses } from '../../../../shared/addresses'
import { platform } from '../../../platform/desktop/platform'

/** Where the text names the support, people can write there at once. */
export function LoginErrorMessage({ message }: { message: string }) {
  const { supportEmail } = addresses
  const place = message.indexOf(supportEmail)
  if (place < 0) return message
  return (
    <>
      {message.slice(0, place)}
      <Anchor component="button" type="button" inherit onClick={() => platform.openLink(`mailto:${supportEmail}`)}>
        {supportEmail}
      </Anchor>
      {message.slice(place + supportEmail.length)}
    </>
  )
}
