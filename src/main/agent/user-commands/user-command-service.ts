import { z } from 'zod'
import { UserExecRequestSchema } from '../../../shared/commands/user-exec'
import { resolveFailedCommandRetry } from '../../commands/failed-commands'
import { runningCommands } from '../../commands/running-commands'
import { checked } from '../../door/door'
import type { Service, ServiceParts } from '../../door/services'
import { executeUserExecCommand, resolveUserExecCwd } from './run-user-command'
import { UserExecRunner } from './user-exec-runner'

const Folders = z.object({ cwd: z.string().optional(), baseCwd: z.string().optional() })
const Call = z.object({ sessionId: z.string().optional(), toolCallId: z.string() })
const Retry = z.object({
  sessionId: z.string(),
  retryOf: z.string().optional(),
  command: z.string(),
  cwd: z.string(),
  shell: z.string(),
})

export function createUserCommandService({ userData }: ServiceParts): Service {
  const runner = new UserExecRunner((request, signal) => executeUserExecCommand(request, userData, signal))
  const endAll = () => void runningCommands.stopAll('outside')
  return {
    name: 'user commands',
    answers: {
      'skills:user-exec': checked(UserExecRequestSchema, ({ pageGone }, request) => {
        pageGone.addEventListener('abort', endAll)
        return runner.run(request)
      }),
      'skills:user-exec-cancel': checked(Call, (_, { sessionId = '', toolCallId }) => ({
        killed: runningCommands.stop({ place: 'outside', sessionId, toolCallId }),
      })),
      'skills:resolve-user-exec-cwd': checked(Folders, (_, folders) => resolveUserExecCwd(folders)),
      'skills:resolve-command-retry': checked(Retry, (_, retry) => resolveFailedCommandRetry(retry)),
    },
    stop: () => runningCommands.stopAll('outside'),
  }
}
