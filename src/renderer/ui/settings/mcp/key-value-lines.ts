/** Variables and headers as people write them: one on each line, as NAME=VALUE. */
export const envUtils = {
  /** Lines without a name or a value are left out. */
  parse(text: string): Record<string, string> {
    const entries = text.split('\n').map(line => {
      const [key = '', ...value] = line.split('=')
      return [key.trim(), value.join('=').trim()] as const
    })
    return Object.fromEntries(entries.filter(([key, value]) => key && value))
  },

  stringify(values: Readonly<Record<string, string>>): string {
    return Object.entries(values)
      .map(([key, value]) => `${key}=${value}`)
      .join('\n')
  },
}
