// biome-ignore lint/style/noRestrictedImports: a developer page, which tests still need in the built program
import { PlainChat } from '../../../dev/plain-chat'
import { Page } from '../frame/page'

export function PlainChatPage() {
  return (
    <Page title="Parlane">
      <PlainChat />
    </Page>
  )
}
