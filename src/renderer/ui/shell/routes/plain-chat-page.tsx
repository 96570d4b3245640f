// biome-ignore lint/style/noRestrictedImports: stands in until the home page and the chat screen are there
import { PlainChat } from '../../../dev/plain-chat'
import { Page } from '../frame/page'

export function PlainChatPage() {
  return (
    <Page title="Parlane">
      <PlainChat />
    </Page>
  )
}
