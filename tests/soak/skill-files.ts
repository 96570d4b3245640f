/** Of each skill that the writer installs, with its version as text. */
export const SKILL_FILES = ['SKILL.md', 'a.md', 'b.md', 'source.json']
