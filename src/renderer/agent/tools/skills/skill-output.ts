/*
 * Turns the raw results of the skill tools into text for the model, with errors first and JSON
 * where the expected field is missing.
 */
import { asRecord, stringField } from '../../../../shared/records'
import { asJson } from '../output/model-output'

export function formatLoadSkillOutput(output: unknown): string {
  const skill = asRecord(output)
  const error = stringField(skill, 'error')
  // An empty error counts as none here, so the instructions are still told.
  if (error) return `Error: ${error}`
  const root = stringField(skill, 'skillRoot')
  const files = Array.isArray(skill?.files) ? skill.files.filter(file => typeof file === 'string') : []
  return [
    stringField(skill, 'instructions') ?? asJson(output),
    root && `Skill root: ${root}\nReplace <SKILL_ROOT> with this absolute path when using referenced files.`,
    files.length > 0 && `Available skill files:\n${files.map(file => `- ${file}`).join('\n')}`,
  ]
    .filter(Boolean)
    .join('\n\n')
}

export function formatInstallSkillOutput(output: unknown): string {
  const record = asRecord(output)
  const error = stringField(record, 'error')
  // Unlike in loading, even an empty error means failure here.
  if (error !== undefined) return `Error: ${error}`
  const message = stringField(record, 'message')
  if (message === undefined) return asJson(output)
  // An empty message still means success, hence the fixed sentence.
  return message ? `Status: success\nMessage: ${message}` : 'Skill installation completed.'
}
