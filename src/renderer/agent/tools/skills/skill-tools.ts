// Lets a model read the instructions of a skill when it needs them, and install further ones.

import { AppActionApprovalPausedError } from '../../../core/pauses/approvals'
import { switchSkill } from '../../../core/settings/skill-settings'
import { translate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { toastActions } from '../../../platform/ui-state/toasts'
import {
  buildInstallSkillInstruction,
  buildSkillToolsInstruction,
  type InstallSituation,
  type SkillToolsSituation,
} from '../../instructions/skills'
import { asShown } from '../../instructions/tool-use'
import { resolveToolPath } from '../../sandbox/tool-paths'
import { skillsController } from '../../skills/skills'
import { mayFollowOthers } from '../approval/request-approval'
import { toTextModelOutput } from '../output/model-output'
import type { ToolCallContext, ToolGroup } from '../tool-group'
import { toolInput } from '../tool-input'
import { formatInstallSkillOutput, formatLoadSkillOutput } from './skill-output'

/**
 * The formatter joins instructions, root and files. Empty instructions do not fall back to JSON,
 * so a skill that also has neither root nor files yields an empty text, and emptyFallback speaks
 * in its place.
 */
export function buildSkillTools(situation: SkillToolsSituation): ToolGroup {
  return {
    description: buildSkillToolsInstruction(situation),
    tools: {
      load_skill: {
        description:
          "Load a skill by name to get its full instructions. Call this when the user's request matches an available skill. Available skills are listed in the system instructions.",
        inputSchema: toolInput<{ name: string }>(
          { name: { type: 'string', description: 'The name of the skill to load' } },
          ['name'],
        ),
        execute: loadSkill,
        toModelOutput: toTextModelOutput(formatLoadSkillOutput, { emptyFallback: 'Skill instructions are empty.' }),
      },
    },
  }
}

/** People may have switched it off since the reply began. */
async function loadSkill({ name }: { name: string }) {
  // The match is exact: "PDF" does not find "pdf". The refusal is returned rather than thrown, so
  // that formatLoadSkillOutput can tell the model "Error: ..." and it can choose another name.
  if (!getEnabledNames().includes(name))
    return { error: `Skill "${name}" is not enabled. Check available skills in the system instructions.` }
  const skill = await platform.loadSkill(name)
  if (!skill) return { error: `Skill "${name}" not found or could not be loaded.` }
  // The body has to be renamed, as the formatter looks for a field called instructions and would
  // otherwise print the whole result as JSON.
  const { body: instructions, skillRoot, files, isBuiltin } = skill
  return { instructions, skillRoot, files, isBuiltin }
}

/** For chats that have a room, in which the model prepares the skill. */
export function buildInstallSkillTool(chat: InstallingChat, situation: InstallSituation): ToolGroup {
  const { runs, sandboxDirectory } = situation
  // Any value other than 'host' leads to the sandbox wording, and sandboxDirectory then goes
  // unmentioned.
  const usesCommands = runs === 'host'
  const tool = usesCommands ? 'run_command' : 'code_execution (sandbox)'
  // Starts with a space because it is set right behind a full stop in the description. A directory
  // C:\room is written as C:/room.
  const place =
    usesCommands && sandboxDirectory
      ? ` Set run_command workdir to ${asShown(sandboxDirectory)} and keep the prepared directory beneath it; user-granted working directories are not accepted.`
      : ''
  return {
    description: buildInstallSkillInstruction(situation),
    tools: {
      install_skill: {
        description: `Install a skill from a prepared directory. First use ${tool} to download/unpack the skill files, ensure the directory contains a valid SKILL.md with name and description fields, then call this tool.${place} The skill will be auto-enabled after installation.`,
        inputSchema: toolInput<InstallInput>(
          {
            sandboxPath: { type: 'string', description: 'Path to the skill directory (must contain SKILL.md)' },
            sourceInfo: { type: 'string', description: 'Where the skill came from (URL, repo, etc.) for tracking' },
          },
          ['sandboxPath'],
        ),
        // The chat is bound when the tool is built, while the context is new for each call and may
        // carry an approval.
        execute: (input: InstallInput, context: ToolCallContext) => installSkill(input, chat, context),
        toModelOutput: toTextModelOutput(formatInstallSkillOutput, { emptyFallback: 'Skill installation completed.' }),
      },
    },
  }
}

interface InstallInput {
  /**
   * As the model wrote it; resolveToolPath turns it into the path that the installer gets.
   */
  sandboxPath: string
  sourceInfo?: string
}

interface InstallingChat {
  /**
   * Serves both the question whether to ask and the installation itself.
   */
  sessionId: string
  /** Nobody is asked. */
  hasFullAccess: boolean
}

/**
 * Runs in up to two rounds. If the installer hands back something to allow, the call pauses by
 * throwing; a call that comes with an approvalPreview passes it on as what was allowed. Settings
 * and toast are touched only after success, so a paused or failed call leaves both as they were.
 */
async function installSkill(
  { sandboxPath, sourceInfo }: InstallInput,
  { sessionId, hasFullAccess }: InstallingChat,
  { toolCallId, approvalPreview }: ToolCallContext,
) {
  // With full access the second check is not even started.
  const asksFirst = !hasFullAccess && (await mayFollowOthers(sessionId))
  // When asking is due, allowed is a string even if no preview has come yet; undefined is kept for
  // installations that need no question. Merging the two cases would hide from the installer that
  // somebody has to be asked.
  const { success, skillName, error, toAllow } = await skillsController.installFromSandbox({
    sandboxPath: await resolveToolPath(sandboxPath),
    sessionId,
    sourceInfo,
    allowed: asksFirst ? (approvalPreview ?? '') : undefined,
  })
  // Has to come before the check of success, or a call that waits for approval would be reported
  // as failed or go on as installed.
  if (toAllow !== undefined) {
    const title = `${translate('Install Skill')}: ${skillName}`
    throw new AppActionApprovalPausedError({ toolCallId, action: 'skill.install', title, preview: toAllow })
  }
  // An empty error is replaced too, since the formatter would otherwise show "Error: " with
  // nothing behind it.
  if (!success) return { error: error || 'Installation failed.' }
  // The updater works on the settings as they are now, after the awaits above, so skills switched
  // in the meantime are kept.
  rendererApplication.settings.updateSettings(({ skills }) => ({ skills: switchSkill(skills, skillName, true) }))
  // It may have come from a web page, and every later chat hears of it.
  toastActions.add(translate('A model has installed and switched on the skill "{{name}}".', { name: skillName }))
  const message = `Skill "${skillName}" installed and enabled. You can now use load_skill("${skillName}") to load it.`
  return { success: true, skillName, message }
}

/**
 * A function rather than a constant, so that each load sees the current settings.
 */
const getEnabledNames = () => rendererApplication.settings.getSettings().skills.enabledSkillNames
