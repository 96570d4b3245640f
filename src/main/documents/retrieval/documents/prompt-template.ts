/**
 * Fills named places in prompt texts and holds the default prompts for summaries, keywords,
 * questions and titles. A template keeps default values next to its text; values given on
 * formatting go over them, and partialFormat() stores some in a new template for later. The
 * defaults are shared constants, so a change of wording means building another template.
 */
type Values = Readonly<Record<string, unknown>>

/** A text with places such as {context} in it. */
export class PromptTemplate {
  readonly template: string
  /**
   * Carried along to derived templates; format() goes by the braces in the text and does not
   * consult it.
   */
  readonly templateVars: ReadonlySet<string>
  readonly options: Values

  constructor({
    template,
    templateVars = [],
    options = {},
  }: { template: string; templateVars?: Iterable<string>; options?: Values }) {
    this.template = template
    this.templateVars = new Set(templateVars)
    this.options = options
  }

  /** What has no value is left out. */
  format(values: Values = {}): string {
    // Given values win, even undefined: it hides the default and leaves the place empty.
    const all: Values = { ...this.options, ...values }
    // Runs once over the template, so braces inside a value are not filled in. The function form
    // also keeps "$&" in a value literal. A 0 is printed, null is not.
    return this.template.replace(/\{(\w+)\}/g, (_, name) => String(all[name] ?? ''))
  }

  /**
   * Leaves this template as it is. A later call can still replace the values stored here.
   */
  partialFormat(values: Values): PromptTemplate {
    const { template, templateVars, options } = this
    return new PromptTemplate({ template, templateVars, options: { ...options, ...values } })
  }

  formatMessages(values: Values = {}): { role: 'user'; content: string }[] {
    return [{ role: 'user', content: this.format(values) }]
  }
}

const LINE = '-'.repeat(21)

export const defaultSummaryPrompt = new PromptTemplate({
  template: `Write a summary of the following. Use only the information provided, and include as many key details as possible.


{context}


SUMMARY:"""
`,
  templateVars: ['context'],
})

/**
 * The default of 10 counts only where the caller gives no number; KeywordExtractor passes its own.
 */
export const defaultKeywordExtractPrompt = new PromptTemplate({
  template: `
Some text is provided below. Given the text, extract up to {maxKeywords} keywords from it. Avoid stopwords.
${LINE}
{context}
${LINE}
Provide the keywords in this comma-separated format: 'KEYWORDS: <keywords>'
`,
  templateVars: ['context', 'maxKeywords'],
  options: { maxKeywords: '10' },
})

/**
 * The parentheses and quotation marks belong to the text and are sent to the model with it.
 */
export const defaultQuestionExtractPrompt = new PromptTemplate({
  template: `(
  "Generate {numQuestions} questions to which this context gives specific answers that are unlikely to be found elsewhere. Higher-level summaries of the surrounding context may be provided as well."
  "Try using these summaries to generate better questions that this context can answer."
  "${LINE}"
  "{context}"
  "${LINE}"
  "Provide the questions in this format: 'QUESTIONS: <questions>'"
)`,
  templateVars: ['numQuestions', 'context'],
  options: { numQuestions: '5' },
})

/**
 * Asked once for each chunk with content; the answers become candidates for the next prompt.
 */
export const defaultTitleExtractorPromptTemplate = new PromptTemplate({
  template: `{context}
Give a title that summarizes all of the unique entities, titles or themes found in the context. 
Title: `,
  templateVars: ['context'],
})

/**
 * Its context is the list of candidate titles, joined with commas, not the chunks.
 */
export const defaultTitleCombinePromptTemplate = new PromptTemplate({
  template: `{context} 
Based on the above candidate titles and contents, what is the comprehensive title for this document? 
Title: `,
  templateVars: ['context'],
})
