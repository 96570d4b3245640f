import { getErrorMessage } from '../../../../shared/errors/error-status'
import type { Outcome } from '../../../../shared/knowledge-base/requests'
import { platform } from '../../../platform/desktop/platform'

/** Whether MinerU accepts the token. Never throws. */
export async function testMineru(apiToken: string): Promise<Outcome> {
  try {
    return await platform.getKnowledgeBaseController().testMineruConnection(apiToken)
  } catch (error) {
    return { success: false, error: getErrorMessage(error) }
  }
}
