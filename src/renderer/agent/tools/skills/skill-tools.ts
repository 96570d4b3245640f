// Lets a model read the instructions of a skill when it needs them.
import { rendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { buildSkillToolsInstruction, type SkillToolsSituation } from '../../instructions/skills'
import { toTextModelOutput } from '../output/model-output'
import type { ToolGroup } from '../tool-group'
import { toolInput } from '../tool-input'
import { formatLoadSkillOutput } from './skill-output'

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
  if (!getEnabledNames().includes(name))
    return { error: `Skill "${name}" is not enabled. Check available skills in the system instructions.` }
  const skill = await platform.loadSkill(name)
  if (!skill) return { error: `Skill "${name}" not found or could not be loaded.` }
  return { instructions: skill.body, skillRoot: skill.skillRoot, files: skill.files }
}

const getEnabledNames = () => rendererApplication.settings.getSettings().skills.enabledSkillNames
