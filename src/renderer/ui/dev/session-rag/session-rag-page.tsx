import { DevHeading } from '../dev-heading'
import { SessionAttachmentRagDevPane } from './session-attachment-rag-dev-pane'

export const SessionRagPage = () => (
  <>
    <DevHeading title="Session RAG Inspector" />
    <SessionAttachmentRagDevPane />
  </>
)
