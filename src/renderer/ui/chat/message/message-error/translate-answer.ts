import { translateReports } from '../../../../models/translation/translate-reports'

/** Many services answer in JSON. Of that only the sentences are translated: the rest is no language. */
export async function translateAnswer(answer: string): Promise<string | undefined> {
  const sentences: string[] = []
  const isRecord = changeSentences(answer, sentence => {
    sentences.push(sentence)
    return sentence
  })
  if (isRecord === undefined) sentences.push(answer)
  const translations = await translateReports(sentences, 'en')
  const translated = (sentence: string) => translations[sentences.indexOf(sentence)] ?? sentence
  const translation = changeSentences(answer, translated) ?? translated(answer)
  return translation === answer ? undefined : translation
}

/** Nothing for what is no JSON. */
function changeSentences(json: string, change: (sentence: string) => string): string | undefined {
  try {
    const content = JSON.parse(json, (_, value) =>
      typeof value === 'string' && /\s/.test(value.trim()) ? change(value) : value,
    )
    return JSON.stringify(content, null, 2)
  } catch {
    return undefined
  }
}
