// What the page asks of the user's own machine.
import { z } from 'zod'

export const UserExecRequestSchema = z.object({
  command: z.string(),
  /** Absolute, or below the base. */
  cwd: z.string().optional(),
  /** The home folder, when not given. */
  baseCwd: z.string().optional(),
  /** In milliseconds. */
  timeout: z.number().optional(),
  sessionId: z.string().optional(),
  /** With it the command can be cancelled, and runs only once. */
  toolCallId: z.string().optional(),
  /** Who has allowed it. */
  approvalSource: z.enum(['user', 'full_access', 'whitelist', 'ai']).optional(),
  /** The failure in the sandbox after which it runs again, and the shell of that one. */
  retryOf: z.string().optional(),
  shell: z.string().optional(),
  /** Gives the command the program's own Node.js as "node". */
  injectBundledNode: z.boolean().optional(),
})
export type UserExecRequest = z.infer<typeof UserExecRequestSchema>

export interface UserExecResult {
  success: boolean
  /** The beginning of what was printed. */
  stdout: string
  stderr: string
  exitCode: number | null
  cwd?: string
  /** Everything that was printed, when that was more. */
  outputFile?: string
  cancelled?: true
  /** It did not run: something in its folder makes more of it than its text tells. */
  needsApproval?: true
}
