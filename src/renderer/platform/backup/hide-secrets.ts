// Programs take keys in any form and under any name. So nobody looks for them: what is known to be none stays.

/** What comes behind these is the program to start. */
const BEFORE_PROGRAM = ['-y', '--yes', '-m', '--from', '--package', '--rm', '-i']
const HARMLESS_VALUE = /^(true|false|stdio|sse|https?|\d{1,5}|(~|\.{0,2}\/|[a-z]:\\)[^=]*|)$/i
const OPTION = /^(--[a-z][a-z-]*|-[a-z]{1,4})$/i

/** Leaves the place of a secret empty. */
export function hideSecretsInArguments(args: readonly string[]): string[] {
  return args.map((argument, index) => {
    if (OPTION.test(argument)) return argument
    const [, option = '', name = '', text = ''] = /^(--?)?(?:([\w-]+=))?(.*)$/s.exec(argument) ?? []
    if (/^[a-z][a-z\d+.-]*:\/\//i.test(text)) return option + name + hideSecretsInAddress(text)
    const before = args[index - 1] ?? ''
    const isValue = option || name || (OPTION.test(before) && !BEFORE_PROGRAM.includes(before))
    const isHarmless = isValue ? HARMLESS_VALUE.test(text) : true
    return option + name + (isHarmless && !looksRandom(text) ? text : '')
  })
}

/** Who is asked stays; a name, a password, and the values behind the question mark go. */
export function hideSecretsInAddress(address: string): string {
  const [, scheme = '', rest = ''] = /^([a-z][a-z\d+.-]*:\/\/)?(.*)$/is.exec(address) ?? []
  const [place = '', ...questions] = rest
    .replace(/^[^/?#]*@/, '')
    .replace(/#.*/s, '')
    .split('?')
  const segments = place.split('/').map((segment, index) => (index > 0 && looksRandom(segment) ? '' : segment))
  const names = questions
    .join('?')
    .split('&')
    .flatMap(question => /^[^=]+=/.exec(question)?.[0] ?? [])
  return scheme + segments.join('/') + (names.length ? `?${names.join('&')}` : '')
}

/** Words are short or without digits, and write their capitals at the beginning. */
const looksRandom = (text: string) =>
  text
    .split(/[^a-z\d]+/i)
    .some(word => word.length > 11 && (/\d/.test(word) || /[a-z][A-Z].*[a-z][A-Z].*[a-z][A-Z]/.test(word)))
